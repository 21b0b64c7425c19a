import { join } from "node:path";

/** Where a development build expects the service. */
export const SERVICE = { port: 8000, origin: "http://127.0.0.1:8000" };

/** What people did in the sample workspaces. Without this file they begin anew. */
export const STATE_FILE = join(
  process.env.ZQ_USER_DATA ?? join(import.meta.dirname, "../../.data"),
  "sample-service.state",
);

export const isServiceUp = () =>
  fetch(`${SERVICE.origin}/api/v1/auth/config`, { signal: AbortSignal.timeout(2000) }).then(
    (answer) => answer.ok,
    () => false,
  );
