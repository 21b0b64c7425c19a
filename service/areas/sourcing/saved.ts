import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { DataPlane } from "#core/api/records/common.ts";
import type { FolderCount, SavedFolder, SavedItem, SavedItemInput } from "#core/api/records/sourcing.ts";
import { may } from "#service/kernel/access.ts";
import { DAY, iso } from "#service/kernel/clock.ts";
import { uuidOf } from "#service/kernel/random.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, patch, post } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";

const ENTITY_TYPES = [
  "brand",
  "seller",
  "asin",
  "category",
  "search",
  "report",
  "comparison",
  "lead",
] as const;

const folderFields = z.object({
  name: z.string().trim().min(1).max(120),
  description: z.string().trim().max(1000).nullable(),
  shared: z.boolean(),
});
const itemFields = z.object({
  entity_type: z.enum(ENTITY_TYPES),
  entity_key: z.string().trim().min(1).max(1000),
  label: z.string().trim().min(1).max(1000),
  data: z.record(z.string(), z.unknown()),
  shared: z.boolean(),
  workspace_id: z.string().nullable().default(null),
});
const itemChanges = z
  .object({
    workspace_id: z.string().nullable(),
    shared: z.boolean(),
    notes: z.string().max(5000).nullable(),
  })
  .partial();
const itemQuery = z.object({
  entity_type: z.enum(ENTITY_TYPES).optional(),
  workspace_id: z.string().optional(),
});

type Folder = Omit<SavedFolder, "items">;
interface Item extends Omit<SavedItem, "mine" | "plane"> {
  plane: DataPlane;
  owner: string;
}
type Member = Pick<Context, "workspace" | "user" | "role">;

/** A workspace's Saved Research: its folders, and the items of both planes, newest first. */
const research = stateOf("sourcing.saved", (workspace: Workspace): { folders: Folder[]; items: Item[] } => {
  const { id, mode, world, clock } = workspace;
  const personOf = (role: string) => [...workspace.members].find(([, its]) => its === role)?.[0];
  const [owner, analyst] = [personOf("owner"), personOf("analyst")];
  if (mode === "setup" || !owner || !analyst) return { folders: [], items: [] };

  const folder = (name: string, description: string | null, shared: boolean, created_by: string): Folder => ({
    id: uuidOf(`${id} folder ${name}`),
    name,
    description,
    shared,
    created_by,
  });
  const folders = [
    folder("Q4 candidates", "Worth a test order before October.", true, owner),
    folder("Ask supplier", null, false, owner),
    folder("Brands to watch", null, true, analyst),
  ];
  const item = (
    input: Omit<SavedItemInput, "workspace_id">,
    by: string,
    folderAt: number,
    i: number,
  ): Item => ({
    ...input,
    id: uuidOf(`${id} saved ${i}`),
    workspace_id: folders[folderAt]?.id ?? null,
    created_at: iso(clock.now() - (i + 0.3) * DAY),
    notes: null,
    plane: input.data.source === "keepa_research" ? "keepa" : "amazon",
    owner: by,
  });
  const products = world.products.slice(0, 8).map(({ asin, title }, i) => {
    const data = i % 3 === 2 ? { source: "keepa_research" } : { source: "amazon_research", view: "research" };
    const by = i % 4 === 3 ? analyst : owner;
    const shared = i % 2 === 1;
    return item(
      { entity_type: "asin", entity_key: asin, label: title, data, shared },
      by,
      shared && !folders[i % 3]?.shared ? -1 : i % 3,
      i,
    );
  });
  const { brand, category, subcategory } = world.products[0]!;
  const seller = world.sellers[1]!;
  const shelf = `${category.name} › ${subcategory}`;
  return {
    folders,
    items: [
      ...products,
      item({ entity_type: "brand", entity_key: brand, label: brand, data: {}, shared: true }, analyst, 2, 8),
      item(
        {
          entity_type: "search",
          entity_key: "research:AUTO:desk lamp",
          label: "Product search: desk lamp",
          data: { q: "desk lamp", id_type: "AUTO" },
          shared: false,
        },
        owner,
        -1,
        9,
      ),
      item(
        {
          entity_type: "seller",
          entity_key: seller.id,
          label: seller.name ?? seller.id,
          data: {},
          shared: true,
        },
        owner,
        2,
        10,
      ),
      item(
        { entity_type: "category", entity_key: shelf, label: shelf, data: {}, shared: false },
        owner,
        -1,
        11,
      ),
      item(
        { entity_type: "category", entity_key: category.name, label: category.name, data: {}, shared: false },
        analyst,
        0,
        12,
      ),
    ],
  };
});

const isVisible = (record: { shared: boolean }, owner: string, { user }: Member) =>
  record.shared || owner === user.id;
const mayChange = (owner: string, member: Member) => owner === member.user.id || may(member, "manage");

const itemsOf = (member: Member, plane: DataPlane) =>
  research(member.workspace).items.filter((it) => it.plane === plane);
const foldersOf = (member: Member) =>
  research(member.workspace).folders.filter((it) => isVisible(it, it.created_by, member));

const itemAnswer = ({ plane: _, owner, ...item }: Item, { user }: Member): SavedItem => ({
  ...item,
  mine: owner === user.id,
});
const folderAnswer = (folder: Folder, member: Member): SavedFolder => ({
  ...folder,
  items: research(member.workspace).items.filter(
    (it) => it.workspace_id === folder.id && isVisible(it, it.owner, member),
  ).length,
});

function ownFolder(member: Member, id: string): Folder {
  const folder = found(
    foldersOf(member).find((it) => it.id === id),
    "This folder was deleted.",
  );
  if (!mayChange(folder.created_by, member))
    refuse(403, "Only its creator or an admin can change this folder.");
  return folder;
}

function ownItem(member: Member, plane: DataPlane, id: string): Item {
  const item = found(
    itemsOf(member, plane).find((it) => it.id === id && isVisible(it, it.owner, member)),
    "This was already removed from Saved Research.",
  );
  if (!mayChange(item.owner, member))
    refuse(403, "Only the person who saved this, or an admin, can change it.");
  return item;
}

function checkFolder(member: Member, id: string | null | undefined) {
  if (id && !foldersOf(member).some((it) => it.id === id)) refuse(404, "This folder was deleted.");
}

const sameThing = (
  a: Item,
  b: Pick<Item, "plane" | "owner" | "entity_type" | "entity_key" | "workspace_id">,
) =>
  a.plane === b.plane &&
  a.owner === b.owner &&
  a.entity_type === b.entity_type &&
  a.workspace_id === b.workspace_id &&
  (a.entity_type === "asin"
    ? a.entity_key.toUpperCase() === b.entity_key.toUpperCase()
    : a.entity_key === b.entity_key);

/** Keeps the names of private items and folders out of the audit log, which colleagues can read. */
const noteOf = ({ shared }: { shared: boolean }) => (shared ? {} : { target: null, details: { shared } });

export const savedRoutes = [
  get("/workspaces", "member", (member) => foldersOf(member).map((it) => folderAnswer(it, member))),
  post("/workspaces", { right: "work", audit: "folder.create" }, (member) => {
    const folder = { id: randomUUID(), created_by: member.user.id, ...member.body(folderFields) };
    research(member.workspace).folders.push(folder);
    member.note(noteOf(folder));
    return created(folderAnswer(folder, member));
  }),
  patch("/workspaces/:folder", { right: "work", audit: "folder.update" }, (member) => {
    const folder = ownFolder(member, member.params.folder);
    const changes = member.body(folderFields.partial());
    member.note(noteOf(folder));
    return folderAnswer(Object.assign(folder, changes), member);
  }),
  del("/workspaces/:folder", { right: "work", audit: "folder.delete" }, (member) => {
    const { folders, items } = research(member.workspace);
    const folder = ownFolder(member, member.params.folder);
    member.note({ target: folder.name, ...noteOf(folder) });
    folders.splice(folders.indexOf(folder), 1);
    for (const item of items) if (item.workspace_id === folder.id) item.workspace_id = null;
  }),

  get("[/keepa]/saved", "member", (member) => {
    const wanted = member.query(itemQuery);
    return itemsOf(member, member.plane)
      .filter((it) => isVisible(it, it.owner, member))
      .filter((it) => !wanted.entity_type || it.entity_type === wanted.entity_type)
      .filter((it) => !wanted.workspace_id || it.workspace_id === wanted.workspace_id)
      .map((it) => itemAnswer(it, member));
  }),
  get("[/keepa]/saved/workspace-counts", "member", (member): FolderCount[] =>
    [...Map.groupBy(itemsOf(member, member.plane), (it) => it.workspace_id)].map(([workspace_id, items]) => {
      const visible = items.filter((it) => isVisible(it, it.owner, member)).length;
      return { workspace_id, items: visible, others_private: items.length - visible };
    }),
  ),
  /** Saving an item to the same folder again keeps its position and date. */
  post("[/keepa]/saved", { right: "work", audit: "saved_item.create" }, (member) => {
    const input = member.body(itemFields);
    checkFolder(member, input.workspace_id);
    const { items } = research(member.workspace);
    const place = { ...input, plane: member.plane, owner: member.user.id };
    const held = items.find((it) => sameThing(it, place));
    member.note(noteOf(held ?? input));
    if (held) return itemAnswer(Object.assign(held, { label: input.label, data: input.data }), member);
    const item: Item = { ...place, id: randomUUID(), created_at: iso(member.now), notes: null };
    items.unshift(item);
    return created(itemAnswer(item, member));
  }),
  patch("[/keepa]/saved/:item", { right: "work", audit: "saved_item.update" }, (member) => {
    const changes = member.body(itemChanges);
    checkFolder(member, changes.workspace_id);
    const item = ownItem(member, member.plane, member.params.item);
    member.note(noteOf(item));
    return itemAnswer(Object.assign(item, changes), member);
  }),
  del("[/keepa]/saved/:item", { right: "work", audit: "saved_item.delete" }, (member) => {
    const { items } = research(member.workspace);
    const item = ownItem(member, member.plane, member.params.item);
    member.note({ target: item.label, ...noteOf(item) });
    items.splice(items.indexOf(item), 1);
  }),
];
