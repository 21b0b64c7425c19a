import { useQuery } from "@tanstack/react-query";
import { endpoints } from "#core/api/endpoints.ts";
import { sourcingScopeQuery } from "#core/api/queries.ts";
import { sendWhole } from "#ui/form/read-then-write.ts";

/**
 * Changes some of one's buying criteria and leaves the others as they are. Somebody alone changes the workspace's,
 * since alerts and other scheduled work wouldn't follow a copy.
 */
export function useChangeCriteria() {
  const { data: scope, isPending } = useQuery(sourcingScopeQuery);
  const isAlone = scope?.member_count === 1 && scope.can_edit_workspace && !scope.personal;
  return {
    isReady: !isPending,
    change: sendWhole(
      () => endpoints.getSourcingSettings(),
      (whole) => endpoints.putSourcingSettings(whole, isAlone ? "workspace" : "personal"),
    ),
  };
}
