/*
 * Keeps the notes that members write about products, and serves the routes that list, add and
 * delete them. All notes of a workspace are in one array, which starts with generated samples for
 * analyzed products. The routes add to and remove from that array in place, so they must work on
 * the array from `getNotes` and not on a copy. Each note that is returned goes through
 * `toNoteResponse`, which adapts it to the member who asks.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { ProductNote } from "#core/api/records/research.ts";
import { hasPermission, requirePermission } from "#service/kernel/access.ts";
import { DAY, toIsoString } from "#service/kernel/clock.ts";
import { createRandom } from "#service/kernel/random.ts";
import { requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, post, respondCreated } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { requireProduct } from "./catalog.ts";
import { getObservations } from "./observations.ts";

interface Note {
  id: string;
  asin: string;
  body: string;
  tags: string[];
  userId: string;
  at: number;
}

const SAMPLE_NOTES: [body: string, tags: string[]][] = [
  ["The supplier holds this price for orders of 48 or more.\nDelivery takes about ten days.", ["supplier"]],
  ["Checked a sample: the barcode is on the inner box, so every unit needs a label.", ["prep", "packaging"]],
  ["Sold well last November. Look at it again in September.", ["q4"]],
  ["Asked the distributor for an invoice that Amazon accepts.", ["gating"]],
  ["Two reviews mention damage in transit. Allow for bubble wrap.", []],
];

const getNotes = defineState("research.notes", (workspace: Workspace): Note[] => {
  const observations = getObservations(workspace);
  const rng = createRandom(`${workspace.id} product notes`);
  const authorIds = [...workspace.members]
    .filter(([, role]) => hasPermission({ role }, "work"))
    .map(([id]) => id);
  return observations.getProducts("analysis").flatMap(({ asin }) => {
    // `getProducts("analysis")` lists only products with an observation, so there is a first one.
    // It's the oldest of any kind, not necessarily an analysis.
    const firstObservedAt = observations.getByAsin(asin)[0]!.at;
    // A product that was just analyzed can't have older notes.
    const count = firstObservedAt < workspace.clock.now() - DAY ? rng.pick([0, 0, 1, 1, 3]) : 0;
    // Notes exist only if the first observation is more than a day old, so adding up to a day to
    // its time never gives a time in the future.
    return rng.sample(SAMPLE_NOTES, count).map(([body, tags]) => ({
      id: rng.uuid(),
      asin,
      body,
      tags,
      userId: rng.chance(0.15) ? "former-member" : rng.pick(authorIds),
      at: firstObservedAt + rng.int(0, DAY),
    }));
  });
});

function toNoteResponse(context: Context, { id, body, tags, userId, at }: Note): ProductNote {
  const { workspace, user } = context;
  // The author is looked up only among current members, so a note outlives its writer's membership
  // and then has a null author. An empty name falls back to the email address.
  const writer = workspace.members.has(userId) ? workspace.users.get(userId) : undefined;
  const mine = userId === user.id;
  return {
    id,
    body,
    tags,
    mine,
    author: writer ? writer.name || writer.email : null,
    created_at: toIsoString(at),
    can_delete: hasPermission(context, mine ? "work" : "manage"),
  };
}

/**
 * Text is trimmed before its length is checked, so a body or tag of only spaces is rejected.
 */
const newNote = z.object({
  body: z.string().trim().min(1).max(5000),
  tags: z.array(z.string().trim().min(1)).max(20).default([]),
});

export const noteRoutes = [
  get("/products/:asin/notes", "member", (member) =>
    getNotes(member.workspace)
      .filter(({ asin }) => asin === member.params.asin)
      // Newest first. Of two notes with the same time, the one that was added last comes first.
      .reverse()
      .sort((a, b) => b.at - a.at)
      .map((note) => toNoteResponse(member, note)),
  ),
  post("/products/:asin/notes", { permission: "work", audit: "note.create" }, (member) => {
    const { workspace, params, user, now } = member;
    const { asin } = requireProduct(workspace, params.asin);
    const note = { id: randomUUID(), asin, ...member.parseBody(newNote), userId: user.id, at: now };
    getNotes(workspace).push(note);
    return respondCreated(toNoteResponse(member, note));
  }),
  del("/products/:asin/notes/:note", { permission: "work", audit: "note.delete" }, (member) => {
    const allNotes = getNotes(member.workspace);
    // The note must also belong to the product in the path, so the ID of another product's note
    // counts as not found.
    const note = requireFound(
      allNotes.find(({ id, asin }) => id === member.params.note && asin === member.params.asin),
    );
    // The route itself requires only "work", which is enough for one's own notes. This is the same
    // rule that `can_delete` reports, so change both together.
    if (note.userId !== member.user.id) requirePermission(member, "manage");
    member.addAuditDetails({ target: note.asin });
    allNotes.splice(allNotes.indexOf(note), 1);
  }),
];
