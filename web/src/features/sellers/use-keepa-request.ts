/*
 * Runs a Keepa request and keeps at most one of its error toasts open: a newer error replaces the
 * last one, and a result removes it.
 */
import { useEffect, useRef } from "react";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import { type KeepaRequest, useKeepaTokenConfirm } from "#features/keepa/use-keepa-token-confirm.tsx";
import { dismissErrorToasts, showErrorToast } from "#ui/status/failure-toasts.ts";

/** Like `useKeepaTokenConfirm`, but shows errors in a toast. */
export function useKeepaRequest<Args, Data>(
  options: KeepaRequest<Args, Data>,
  onResult: (result: Data, args: Args) => void,
) {
  // Remembers the error after clearError has reset the state, so its toast can still be dismissed
  // later.
  const shownError = useRef<unknown>(null);
  const { error, clearError, ...request } = useKeepaTokenConfirm(options, (result, args) => {
    dismissErrorToasts([shownError.current]);
    onResult(result, args);
  });
  // Clearing the error runs the effect again, and the null check ends it there.
  useEffect(() => {
    if (error === null) return;
    showErrorToast(error, keepaErrorText(error));
    dismissErrorToasts([shownError.current]);
    shownError.current = error;
    clearError();
  }, [error, clearError]);
  return request;
}
