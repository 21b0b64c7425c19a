import { useEffect } from "react";
import { keepaErrorText } from "#features/keepa/keepa-errors.ts";
import { useKeepaTokenConfirm } from "#features/keepa/use-keepa-token-confirm.tsx";
import { tellFailure } from "#ui/use-write.ts";

/** `useKeepaTokenConfirm` for a page that tells of a failure in a toast. */
export function useKeepaRequest<Args, Answer>(
  ...parts: Parameters<typeof useKeepaTokenConfirm<Args, Answer>>
) {
  const { error, clearError, ...request } = useKeepaTokenConfirm(...parts);
  useEffect(() => {
    if (error === null) return;
    tellFailure(error, keepaErrorText(error));
    clearError();
  }, [error, clearError]);
  return request;
}
