import { useQueryClient } from "@tanstack/react-query";
import { qk } from "#core/api/query-keys.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";

/** Shown instead of settings that need the user's record, while it loads or after an error. */
export function MissingMe({ thing, rows }: { thing: string; rows: number }) {
  const cache = useQueryClient();
  const { meError } = useAuth();
  if (!meError) return <TableSkeleton rows={rows} />;
  const retry = () => cache.refetchQueries({ queryKey: qk.me, type: "active" });
  return <ErrorState thing={thing} error={meError} onRetry={retry} />;
}
