import { useEffect, useRef } from "react";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import { useKeepaTokenConfirm } from "#features/keepa/use-keepa-token-confirm.tsx";
import { tellFailure, withdrawFailures } from "#ui/status/failure-toasts.ts";

/** Like `useKeepaTokenConfirm`, but shows errors in a toast. */
export function useKeepaRequest<Args, Answer>(
  ...[send, onResult]: Parameters<typeof useKeepaTokenConfirm<Args, Answer>>
) {
  const told = useRef<unknown>(null);
  const { error, clearError, ...request } = useKeepaTokenConfirm(send, (answer, args) => {
    withdrawFailures([told.current]);
    onResult(answer, args);
  });
  useEffect(() => {
    if (error === null) return;
    tellFailure(error, keepaErrorText(error));
    withdrawFailures([told.current]);
    told.current = error;
    clearError();
  }, [error, clearError]);
  return request;
}
