import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { DataPlane } from "#core/api/records/common.ts";
import type { SavedSearch } from "#core/api/records/sourcing.ts";
import { found } from "#service/kernel/refusal.ts";
import { created, del, get, post } from "#service/kernel/route.ts";
import { memberStateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const savedSearch = z.object({
  kind: z.string().min(1),
  name: z.string().trim().min(1).max(120),
  filters: z.record(z.string(), z.unknown()),
});
const searches = memberStateOf(
  "sourcing.saved-searches",
  () => new Map<string, SavedSearch & { plane: DataPlane }>(),
);

/** Returns the saved searches of all members. */
export const savedSearchesOf = (workspace: Workspace): SavedSearch[] =>
  [...workspace.members.keys()].flatMap((id) => [
    ...searches({ workspace, user: workspace.users.get(id)! }).values(),
  ]);

const answer = ({ plane: _, ...search }: SavedSearch & { plane: DataPlane }): SavedSearch => search;

export const savedSearchRoutes = [
  get("[/keepa]/saved-searches", "member", (member) => {
    const { kind } = member.query(z.object({ kind: z.string().optional() }));
    return [...searches(member).values()]
      .filter((it) => it.plane === member.plane && (!kind || it.kind === kind))
      .map(answer);
  }),
  post("[/keepa]/saved-searches", { right: "member", audit: false }, (member) => {
    const { plane } = member;
    const input = member.body(savedSearch);
    const old = [...searches(member).values()].find(
      (it) => it.plane === plane && it.kind === input.kind && it.name === input.name,
    );
    const search = { id: old?.id ?? randomUUID(), ...input, plane };
    searches(member).set(search.id, search);
    return old ? answer(search) : created(answer(search));
  }),
  del("[/keepa]/saved-searches/:search", { right: "member", audit: false }, (member) => {
    found(searches(member).get(member.params.search), "This search was already deleted.");
    searches(member).delete(member.params.search);
  }),
];
