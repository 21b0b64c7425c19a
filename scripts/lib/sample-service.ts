/** Where a development build expects the service. */
export const SERVICE = { port: 8000, origin: "http://127.0.0.1:8000" };

export const isServiceUp = () =>
  fetch(`${SERVICE.origin}/api/v1/auth/config`, { signal: AbortSignal.timeout(2000) }).then(
    (answer) => answer.ok,
    () => false,
  );
