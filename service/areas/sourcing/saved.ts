import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { DataPlane } from "#core/api/records/common.ts";
import type { FolderCount, SavedFolder, SavedItem, SavedItemInput } from "#core/api/records/sourcing.ts";
import { hasPermission } from "#service/kernel/access.ts";
import { DAY, toIsoString } from "#service/kernel/clock.ts";
import { createUuid } from "#service/kernel/random.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, patch, post, respondCreated } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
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
const getSavedResearch = defineState(
  "sourcing.saved",
  (workspace: Workspace): { folders: Folder[]; items: Item[] } => {
    const { id, mode, world, clock } = workspace;
    const findMember = (role: string) =>
      [...workspace.members].find(([, memberRole]) => memberRole === role)?.[0];
    const [owner, analyst] = [findMember("owner"), findMember("analyst")];
    if (mode === "setup" || !owner || !analyst) return { folders: [], items: [] };

    const createFolder = (
      name: string,
      description: string | null,
      shared: boolean,
      created_by: string,
    ): Folder => ({
      id: createUuid(`${id} folder ${name}`),
      name,
      description,
      shared,
      created_by,
    });
    const folders = [
      createFolder("Q4 candidates", "Worth a test order before October.", true, owner),
      createFolder("Ask supplier", null, false, owner),
      createFolder("Brands to watch", null, true, analyst),
    ];
    const createItem = (
      input: Omit<SavedItemInput, "workspace_id">,
      savedBy: string,
      folderIndex: number,
      itemIndex: number,
    ): Item => ({
      ...input,
      id: createUuid(`${id} saved ${itemIndex}`),
      workspace_id: folders[folderIndex]?.id ?? null,
      created_at: toIsoString(clock.now() - (itemIndex + 0.3) * DAY),
      notes: null,
      plane: input.data.source === "keepa_research" ? "keepa" : "amazon",
      owner: savedBy,
    });
    const products = world.products.slice(0, 8).map(({ asin, title }, i) => {
      const data =
        i % 3 === 2 ? { source: "keepa_research" } : { source: "amazon_research", view: "research" };
      const savedBy = i % 4 === 3 ? analyst : owner;
      const shared = i % 2 === 1;
      return createItem(
        { entity_type: "asin", entity_key: asin, label: title, data, shared },
        savedBy,
        shared && !folders[i % 3]?.shared ? -1 : i % 3,
        i,
      );
    });
    const { brand, category, subcategory } = world.products[0]!;
    const seller = world.sellers[1]!;
    const categoryPath = `${category.name} › ${subcategory}`;
    return {
      folders,
      items: [
        ...products,
        createItem(
          { entity_type: "brand", entity_key: brand, label: brand, data: {}, shared: true },
          analyst,
          2,
          8,
        ),
        createItem(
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
        createItem(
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
        createItem(
          { entity_type: "category", entity_key: categoryPath, label: categoryPath, data: {}, shared: false },
          owner,
          -1,
          11,
        ),
        createItem(
          {
            entity_type: "category",
            entity_key: category.name,
            label: category.name,
            data: {},
            shared: false,
          },
          analyst,
          0,
          12,
        ),
      ],
    };
  },
);

const isVisible = (record: { shared: boolean }, owner: string, { user }: Member) =>
  record.shared || owner === user.id;
const canChange = (owner: string, member: Member) =>
  owner === member.user.id || hasPermission(member, "manage");

const getItems = (member: Member, plane: DataPlane) =>
  getSavedResearch(member.workspace).items.filter((it) => it.plane === plane);
const getVisibleFolders = (member: Member) =>
  getSavedResearch(member.workspace).folders.filter((it) => isVisible(it, it.created_by, member));

const toItemResponse = ({ plane: _, owner, ...item }: Item, { user }: Member): SavedItem => ({
  ...item,
  mine: owner === user.id,
});
const toFolderResponse = (folder: Folder, member: Member): SavedFolder => ({
  ...folder,
  items: getSavedResearch(member.workspace).items.filter(
    (it) => it.workspace_id === folder.id && isVisible(it, it.owner, member),
  ).length,
});

function requireEditableFolder(member: Member, id: string): Folder {
  const folder = requireFound(
    getVisibleFolders(member).find((it) => it.id === id),
    "This folder was deleted.",
  );
  if (!canChange(folder.created_by, member))
    rejectRequest(403, "Only its creator or an admin can change this folder.");
  return folder;
}

function requireEditableItem(member: Member, plane: DataPlane, id: string): Item {
  const item = requireFound(
    getItems(member, plane).find((it) => it.id === id && isVisible(it, it.owner, member)),
    "This was already removed from Saved Research.",
  );
  if (!canChange(item.owner, member))
    rejectRequest(403, "Only the person who saved this, or an admin, can change it.");
  return item;
}

function requireFolder(member: Member, id: string | null | undefined) {
  if (id && !getVisibleFolders(member).some((it) => it.id === id))
    rejectRequest(404, "This folder was deleted.");
}

const isSameItem = (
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
const getAuditDetails = ({ shared }: { shared: boolean }) =>
  shared ? {} : { target: null, details: { shared } };

export const savedRoutes = [
  get("/workspaces", "member", (member) =>
    getVisibleFolders(member).map((it) => toFolderResponse(it, member)),
  ),
  post("/workspaces", { permission: "work", audit: "folder.create" }, (member) => {
    const folder = { id: randomUUID(), created_by: member.user.id, ...member.parseBody(folderFields) };
    getSavedResearch(member.workspace).folders.push(folder);
    member.addAuditDetails(getAuditDetails(folder));
    return respondCreated(toFolderResponse(folder, member));
  }),
  patch("/workspaces/:folder", { permission: "work", audit: "folder.update" }, (member) => {
    const folder = requireEditableFolder(member, member.params.folder);
    const changes = member.parseBody(folderFields.partial());
    member.addAuditDetails(getAuditDetails(folder));
    return toFolderResponse(Object.assign(folder, changes), member);
  }),
  del("/workspaces/:folder", { permission: "work", audit: "folder.delete" }, (member) => {
    const { folders, items } = getSavedResearch(member.workspace);
    const folder = requireEditableFolder(member, member.params.folder);
    member.addAuditDetails({ target: folder.name, ...getAuditDetails(folder) });
    folders.splice(folders.indexOf(folder), 1);
    for (const item of items) if (item.workspace_id === folder.id) item.workspace_id = null;
  }),

  get("[/keepa]/saved", "member", (member) => {
    const filters = member.parseQuery(itemQuery);
    return getItems(member, member.plane)
      .filter((it) => isVisible(it, it.owner, member))
      .filter((it) => !filters.entity_type || it.entity_type === filters.entity_type)
      .filter((it) => !filters.workspace_id || it.workspace_id === filters.workspace_id)
      .map((it) => toItemResponse(it, member));
  }),
  get("[/keepa]/saved/workspace-counts", "member", (member): FolderCount[] =>
    [...Map.groupBy(getItems(member, member.plane), (it) => it.workspace_id)].map(([workspace_id, items]) => {
      const visible = items.filter((it) => isVisible(it, it.owner, member)).length;
      return { workspace_id, items: visible, others_private: items.length - visible };
    }),
  ),
  /** Saving an item to the same folder again keeps its position and date. */
  post("[/keepa]/saved", { permission: "work", audit: "saved_item.create" }, (member) => {
    const input = member.parseBody(itemFields);
    requireFolder(member, input.workspace_id);
    const { items } = getSavedResearch(member.workspace);
    const newItem = { ...input, plane: member.plane, owner: member.user.id };
    const existingItem = items.find((it) => isSameItem(it, newItem));
    member.addAuditDetails(getAuditDetails(existingItem ?? input));
    if (existingItem)
      return toItemResponse(Object.assign(existingItem, { label: input.label, data: input.data }), member);
    const item: Item = { ...newItem, id: randomUUID(), created_at: toIsoString(member.now), notes: null };
    items.unshift(item);
    return respondCreated(toItemResponse(item, member));
  }),
  patch("[/keepa]/saved/:item", { permission: "work", audit: "saved_item.update" }, (member) => {
    const changes = member.parseBody(itemChanges);
    requireFolder(member, changes.workspace_id);
    const item = requireEditableItem(member, member.plane, member.params.item);
    member.addAuditDetails(getAuditDetails(item));
    return toItemResponse(Object.assign(item, changes), member);
  }),
  del("[/keepa]/saved/:item", { permission: "work", audit: "saved_item.delete" }, (member) => {
    const { items } = getSavedResearch(member.workspace);
    const item = requireEditableItem(member, member.plane, member.params.item);
    member.addAuditDetails({ target: item.label, ...getAuditDetails(item) });
    items.splice(items.indexOf(item), 1);
  }),
];
