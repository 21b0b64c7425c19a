import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { ProductNote } from "#core/api/records/research.ts";
import { demand, may } from "#service/kernel/access.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import { random } from "#service/kernel/random.ts";
import { found } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { catalogProduct } from "./catalog.ts";
import { observationsOf } from "./observations.ts";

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

const notes = stateOf("research.notes", (workspace: Workspace): Note[] => {
  const observations = observationsOf(workspace);
  const dice = random(`${workspace.id} product notes`);
  const writers = [...workspace.members].flatMap(([id, role]) => (may({ role }, "work") ? id : []));
  return observations.products("analysis").flatMap(({ asin }) => {
    const first = observations.of(asin)[0]!.at;
    // A product that was just analyzed can't have older notes.
    const count = first < workspace.clock.now() - DAY ? dice.pick([0, 0, 1, 1, 3]) : 0;
    return dice.sample(SAMPLE_NOTES, count).map(([body, tags]) => ({
      id: dice.uuid(),
      asin,
      body,
      tags,
      userId: dice.chance(0.15) ? "former-member" : dice.pick(writers),
      at: first + dice.int(0, DAY),
    }));
  });
});

function answerOf(member: Context, { id, body, tags, userId, at }: Note): ProductNote {
  const { workspace, user } = member;
  const writer = workspace.members.has(userId) ? workspace.users.get(userId) : undefined;
  const mine = userId === user.id;
  return {
    id,
    body,
    tags,
    mine,
    author: writer ? writer.name || writer.email : null,
    created_at: iso(at),
    can_delete: may(member, mine ? "work" : "manage"),
  };
}

const newNote = z.object({
  body: z.string().trim().min(1).max(5000),
  tags: z.array(z.string().trim().min(1)).max(20).default([]),
});

export const noteRoutes = [
  get("/products/:asin/notes", "member", (member) =>
    notes(member.workspace)
      .filter(({ asin }) => asin === member.params.asin)
      .reverse()
      .sort((a, b) => b.at - a.at)
      .map((note) => answerOf(member, note)),
  ),
  post("/products/:asin/notes", { right: "work", audit: "note.create" }, (member) => {
    const { workspace, params, user, now } = member;
    const { asin } = catalogProduct(workspace, params.asin);
    const note = { id: randomUUID(), asin, ...member.body(newNote), userId: user.id, at: now };
    notes(workspace).push(note);
    return created(answerOf(member, note));
  }),
  del("/products/:asin/notes/:note", { right: "work", audit: "note.delete" }, (member) => {
    const all = notes(member.workspace);
    const note = found(all.find(({ id, asin }) => id === member.params.note && asin === member.params.asin));
    if (note.userId !== member.user.id) demand(member, "manage");
    member.note({ target: note.asin });
    all.splice(all.indexOf(note), 1);
  }),
];
