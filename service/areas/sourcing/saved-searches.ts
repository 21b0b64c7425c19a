/*
 * Stores, lists and deletes a member's saved searches. They sit in one map per member, keyed by
 * id, that holds both planes. The plane is stored with each search, used for filtering and removed
 * from responses.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { DataPlane } from "#core/api/records/common.ts";
import type { SavedSearch } from "#core/api/records/sourcing.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { del, get, post, respondCreated } from "#service/kernel/route.ts";
import { defineMemberState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const savedSearch = z.object({
  kind: z.string().min(1),
  name: z.string().trim().min(1).max(120),
  filters: z.record(z.string(), z.unknown()),
});
const getSearches = defineMemberState(
  "sourcing.saved-searches",
  () => new Map<string, SavedSearch & { plane: DataPlane }>(),
);

/** Returns the saved searches of all members. */
export const getAllSavedSearches = (workspace: Workspace): SavedSearch[] =>
  [...workspace.members.keys()].flatMap((id) => [
    ...getSearches({ workspace, user: workspace.users.get(id)! }).values(),
  ]);

const toSearchResponse = ({ plane: _, ...search }: SavedSearch & { plane: DataPlane }): SavedSearch => search;

export const savedSearchRoutes = [
  get("[/keepa]/saved-searches", "member", (member) => {
    const { kind } = member.parseQuery(z.object({ kind: z.string().optional() }));
    return [...getSearches(member).values()]
      .filter((it) => it.plane === member.plane && (!kind || it.kind === kind))
      .map(toSearchResponse);
  }),
  post("[/keepa]/saved-searches", { permission: "member", audit: false }, (member) => {
    const { plane } = member;
    const input = member.parseBody(savedSearch);
    // Plane, kind and name together identify a search. The name is already trimmed, so "Mine "
    // replaces "Mine", but "mine" is a new search.
    const existingSearch = [...getSearches(member).values()].find(
      (it) => it.plane === plane && it.kind === input.kind && it.name === input.name,
    );
    // Reusing the id makes the map overwrite the old entry at its old position. The plane comes
    // from the request's context, not from the body.
    const search = { id: existingSearch?.id ?? randomUUID(), ...input, plane };
    getSearches(member).set(search.id, search);
    return existingSearch ? toSearchResponse(search) : respondCreated(toSearchResponse(search));
  }),
  del("[/keepa]/saved-searches/:search", { permission: "member", audit: false }, (member) => {
    // Searches of other members aren't in this map, so their ids are refused as already deleted.
    requireFound(getSearches(member).get(member.params.search), "This search was already deleted.");
    getSearches(member).delete(member.params.search);
  }),
];
