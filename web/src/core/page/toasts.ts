import { toast } from "sonner";

let isPatched = false;

/**
 * Keeps error toasts open until the user closes them, unless the caller sets a duration. Identical errors are only
 * shown once.
 */
export function persistErrorToasts(): void {
  if (isPatched) return;
  isPatched = true;
  const showError = toast.error;
  toast.error = (message, options) =>
    showError(message, {
      id: `error:${message}:${options?.description}`,
      duration: Number.POSITIVE_INFINITY,
      ...options,
    });
}

/**
 * Options for the toast that confirms the deletion of a workspace or account. It stays open when other toasts are
 * closed.
 */
export const DELETION_TOAST = { id: "farewell" };
