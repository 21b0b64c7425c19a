import { detailOf, isApiError, textOf } from "#core/api/api-error.ts";

export function shipmentErrorMessage(error: unknown, fallback = "Something went wrong"): string {
  if (!isApiError(error)) return (error instanceof Error && error.message) || fallback;
  const { code, role, reason } = detailOf(error);
  if (code === "permission_missing")
    return `Amazon denied this: your app needs the ${textOf(role) || "required"} role. Add it in Solution Provider Portal, then reconnect Amazon.`;
  return textOf(reason) || error.reason || error.message || fallback;
}

/** Creates the `fails` option of a write. */
export const failsWith = (fallback: string) => (error: unknown) => shipmentErrorMessage(error, fallback);
