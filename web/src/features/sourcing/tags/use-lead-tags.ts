/*
 * Reads and writes the workspace's lead tags. One cached query feeds the lookups by name, and a
 * separate query for each plane supplies the usage counts. Creating, updating and deleting share
 * their write options, so each of them refreshes the tags as well as the leads and other data that
 * the options list.
 */
import { useQueries, useQuery } from "@tanstack/react-query";
import { useMemo } from "react";
import { isApiError } from "#core/api/api-error.ts";
import { type DataPlane, endpoints, qk } from "#core/api/endpoints.ts";
import { repricerKeys } from "#core/api/operations/repricer.ts";
import type { LeadTag, NewLeadTag } from "#core/api/records/sourcing.ts";
import { useAutosave } from "#ui/hooks/use-autosave.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { leadTagColor } from "./tag-colors.ts";
import { getTagKey } from "./tag-names.ts";

/**
 * Tags count as fresh for a minute, so a component mounted within it reuses them. A failed read is
 * reported without retries.
 */
const QUERY_OPTIONS = { staleTime: 60_000, retry: false };

/** The workspace's tags and their colors. */
export function useLeadTags() {
  const { data, isError } = useQuery({
    queryKey: qk.leadTags,
    // The arrow function keeps the query's context object from being passed as the `plane`
    // argument.
    queryFn: () => endpoints.leadTags(),
    ...QUERY_OPTIONS,
  });
  return useMemo(() => {
    const tags = data ?? [];
    const byName = new Map(tags.map((tag) => [getTagKey(tag.name), tag]));
    // A name that isn't among the tags still gets a color, the default one for that name.
    const colorOf = (name: string) => leadTagColor(byName.get(getTagKey(name))?.color, name);
    // A failed refetch isn't an error here as long as earlier data can be shown.
    return { tags, byName, colorOf, isError: isError && !data };
  }, [data, isError]);
}

/**
 * Adds up the counts across planes: 3 for "FBA" and 2 for "fba" give 5 under the key "fba". If one
 * plane has no data, or one tag has no numeric count, the whole result is null, because a partial
 * sum would look like a complete one.
 */
function sumUsage(queries: { data?: LeadTag[] }[]): Map<string, number> | null {
  const usageByTag = new Map<string, number>();
  for (const { data } of queries) {
    if (!data) return null;
    for (const { name, usage } of data) {
      if (typeof usage !== "number") return null;
      usageByTag.set(getTagKey(name), (usageByTag.get(getTagKey(name)) ?? 0) + usage);
    }
  }
  return usageByTag;
}

/** Counts the leads with each tag, by `getTagKey`. Returns null until the counts of all planes have loaded. */
export const useLeadTagUsage = (planes: readonly DataPlane[]) =>
  useQueries({
    queries: planes.map((plane) => ({
      queryKey: qk.leadTagUsage(plane),
      queryFn: () => endpoints.leadTags(plane),
      ...QUERY_OPTIONS,
    })),
    combine: sumUsage,
  });

const getWriteOptions = (verb: string) => ({
  invalidates: [qk.leadTags, qk.leadsAll, qk.saved("leads"), repricerKeys.workflows],
  errorMessage: (error: unknown) =>
    isApiError(error) ? error.reason || error.message : `Couldn't ${verb} the tag`,
});

export const useLeadTagAutosave = (tag: LeadTag, onRename: (newName: string) => void) =>
  useAutosave(tag, {
    key: [...qk.leadTags, tag.id],
    send: (changes: Partial<NewLeadTag>) => endpoints.updateLeadTag(tag.id, changes),
    // `name` is undefined when only the color was changed.
    onSuccess: (_, { name }) => name !== undefined && onRename(name),
    ...getWriteOptions("update"),
  });

export const useLeadTagMutations = () => ({
  create: useWrite({ send: endpoints.createLeadTag, ...getWriteOptions("create") }),
  remove: useWrite({ send: endpoints.deleteLeadTag, ...getWriteOptions("delete") }),
});

/** Leads store tags by name. This also adds a new tag to the workspace's tags, so that leads can be filtered by it. */
export function useNewLeadTag() {
  const { byName } = useLeadTags();
  const { create } = useLeadTagMutations();
  return {
    pending: create.pending,
    createIfMissing: (tag: NewLeadTag) => byName.has(getTagKey(tag.name)) || create.run(tag),
  };
}
