import { useQueryClient } from "@tanstack/react-query";
import { qk } from "#core/api/query-keys.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";

/** Shown instead of settings that need the user's record, while it loads or after an error. */
export function UserRecordPlaceholder({ dataName, rows }: { dataName: string; rows: number }) {
  const queryClient = useQueryClient();
  const { meError } = useAuth();
  if (!meError) return <TableSkeleton rows={rows} />;
  const retry = () => queryClient.refetchQueries({ queryKey: qk.me, type: "active" });
  return <ErrorState dataName={dataName} error={meError} onRetry={retry} />;
}
