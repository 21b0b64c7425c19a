import { useEffect, useRef } from "react";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import { useKeepaTokenConfirm } from "#features/keepa/use-keepa-token-confirm.tsx";
import { dismissErrorToasts, showErrorToast } from "#ui/status/failure-toasts.ts";

type ConfirmParameters<Args, Data> = Parameters<typeof useKeepaTokenConfirm<Args, Data>>;

/** Like `useKeepaTokenConfirm`, but shows errors in a toast. */
export function useKeepaRequest<Args, Data>(
  options: ConfirmParameters<Args, Data>[0],
  onResult: ConfirmParameters<Args, Data>[1],
) {
  const shownError = useRef<unknown>(null);
  const { error, clearError, ...request } = useKeepaTokenConfirm(options, (result, args) => {
    dismissErrorToasts([shownError.current]);
    onResult(result, args);
  });
  useEffect(() => {
    if (error === null) return;
    showErrorToast(error, keepaErrorText(error));
    dismissErrorToasts([shownError.current]);
    shownError.current = error;
    clearError();
  }, [error, clearError]);
  return request;
}
