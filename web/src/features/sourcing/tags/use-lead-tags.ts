import { useQueries, useQuery } from "@tanstack/react-query";
import { useMemo } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { type DataPlane, endpoints, qk } from "#core/api/endpoints.ts";
import { repricerKeys } from "#core/api/operations/repricer.ts";
import type { LeadTag, NewLeadTag } from "#core/api/records/sourcing.ts";
import { useChoices } from "#ui/hooks/use-choices.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { leadTagColor } from "./tag-colors.ts";
import { tagKey } from "./tag-names.ts";

const READING = { staleTime: 60_000, retry: false };

/** The workspace's tags and their colors. */
export function useLeadTags() {
  const { data, isError } = useQuery({
    queryKey: qk.leadTags,
    queryFn: () => endpoints.leadTags(),
    ...READING,
  });
  return useMemo(() => {
    const tags = data ?? [];
    const byName = new Map(tags.map((tag) => [tagKey(tag.name), tag]));
    const colorOf = (name: string) => leadTagColor(byName.get(tagKey(name))?.color, name);
    return { tags, byName, colorOf, isError: isError && !data };
  }, [data, isError]);
}

function sumUsage(reads: { data?: LeadTag[] }[]): Map<string, number> | null {
  const sums = new Map<string, number>();
  for (const { data } of reads) {
    if (!data) return null;
    for (const { name, usage } of data) {
      if (typeof usage !== "number") return null;
      sums.set(tagKey(name), (sums.get(tagKey(name)) ?? 0) + usage);
    }
  }
  return sums;
}

/** Counts the leads with each tag, by `tagKey`. Returns null until the counts of all planes have loaded. */
export const useLeadTagUsage = (planes: readonly DataPlane[]) =>
  useQueries({
    queries: planes.map((plane) => ({
      queryKey: qk.leadTagUsage(plane),
      queryFn: () => endpoints.leadTags(plane),
      ...READING,
    })),
    combine: sumUsage,
  });

const writing = (verb: string) => ({
  refreshes: [qk.leadTags, qk.leadsAll, qk.saved("leads"), repricerKeys.workflows],
  fails: (error: unknown) => (isApiError(error) ? error.reason || error.message : `Couldn't ${verb} the tag`),
});

export const useLeadTagChoices = (tag: LeadTag) =>
  useChoices(tag, {
    key: [...qk.leadTags, tag.id],
    send: (changes: Partial<NewLeadTag>) => endpoints.updateLeadTag(tag.id, changes),
    ...writing("update"),
  });

export const useLeadTagMutations = () => ({
  create: useWrite({ send: endpoints.createLeadTag, ...writing("create") }),
  remove: useWrite({ send: endpoints.deleteLeadTag, ...writing("delete") }),
});

/** Leads store tags by name. This also adds a new tag to the workspace's tags, so that leads can be filtered by it. */
export function useNewLeadTag() {
  const { byName } = useLeadTags();
  const { create } = useLeadTagMutations();
  return {
    pending: create.pending,
    enter: (tag: NewLeadTag) => byName.has(tagKey(tag.name)) || create.run(tag),
  };
}
