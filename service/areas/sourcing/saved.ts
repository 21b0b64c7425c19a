/*
 * Keeps a workspace's Saved Research: folders, and the items that members save into them. The
 * state is one list of folders and one of items per workspace, changed in place, and it can start
 * with sample data. Folders are shared by both planes, while an item belongs to one. To change or
 * delete a record by id, a route first finds it among those the member can see, then checks that
 * the member may change it, then edits the stored state. Responses are made for the member who
 * asks, since counts and "mine" depend on who that is.
 */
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
/**
 * Null as the default lets isSameItem compare folders directly: an item saved without a folder
 * matches one whose folder is null.
 */
const itemFields = z.object({
  entity_type: z.enum(ENTITY_TYPES),
  entity_key: z.string().trim().min(1).max(1000),
  label: z.string().trim().min(1).max(1000),
  data: z.record(z.string(), z.unknown()),
  shared: z.boolean(),
  workspace_id: z.string().nullable().default(null),
});
/**
 * Object.assign copies these onto the stored item, so this schema decides what can change. The
 * key, label, owner and date are not among them.
 */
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

/**
 * The item count is left out because it depends on who asks. toFolderResponse adds it.
 */
type Folder = Omit<SavedFolder, "items">;
interface Item extends Omit<SavedItem, "mine" | "plane"> {
  plane: DataPlane;
  owner: string;
}
type Member = Pick<Context, "workspace" | "user" | "role">;

/** Returns the sample folders. Sample items refer to them by these keys. */
function createSampleFolders({ id }: Workspace, owner: string, analyst: string) {
  // The id is built from the workspace id and the name, so sample folders need different names.
  const createFolder = (fields: Omit<Folder, "id">): Folder => ({
    id: createUuid(`${id} folder ${fields.name}`),
    ...fields,
  });
  return {
    candidates: createFolder({
      name: "Q4 candidates",
      description: "Worth a test order before October.",
      shared: true,
      created_by: owner,
    }),
    questions: createFolder({ name: "Ask supplier", description: null, shared: false, created_by: owner }),
    brands: createFolder({ name: "Brands to watch", description: null, shared: true, created_by: analyst }),
  };
}

interface SampleItem extends Omit<SavedItemInput, "workspace_id"> {
  owner: string;
  folder: Folder | null;
}

/** Returns the sample items, newest first. */
function createSampleItems(
  { world }: Workspace,
  owner: string,
  analyst: string,
  { candidates, questions, brands }: ReturnType<typeof createSampleFolders>,
): SampleItem[] {
  // The index decides the pattern: the folder repeats every 3, sharing every 2 and the owner every
  // 4. Index 5 goes to the brands folder as a shared Keepa item of the owner. Index 1 is shared
  // but would go to the private questions folder, so it gets no folder.
  const products = world.products.slice(0, 8).map(({ asin, title }, i): SampleItem => {
    const folder = [candidates, questions, brands][i % 3]!;
    const isFromKeepa = i % 3 === 2;
    const shared = i % 2 === 1;
    return {
      entity_type: "asin",
      entity_key: asin,
      label: title,
      data: isFromKeepa ? { source: "keepa_research" } : { source: "amazon_research", view: "research" },
      shared,
      owner: i % 4 === 3 ? analyst : owner,
      // Keep shared items out of private folders.
      folder: shared && !folder.shared ? null : folder,
    };
  });
  const { brand, category, subcategory } = world.products[0]!;
  const seller = world.sellers[1]!;
  const categoryPath = `${category.name} › ${subcategory}`;
  // The order matters: the caller derives each item's id and date from its position.
  return [
    ...products,
    {
      entity_type: "brand",
      entity_key: brand,
      label: brand,
      data: {},
      shared: true,
      owner: analyst,
      folder: brands,
    },
    {
      entity_type: "search",
      entity_key: "research:AUTO:desk lamp",
      label: "Product search: desk lamp",
      data: { q: "desk lamp", id_type: "AUTO" },
      shared: false,
      owner,
      folder: null,
    },
    {
      entity_type: "seller",
      entity_key: seller.id,
      label: seller.name ?? seller.id,
      data: {},
      shared: true,
      owner,
      folder: brands,
    },
    {
      entity_type: "category",
      entity_key: categoryPath,
      label: categoryPath,
      data: {},
      shared: false,
      owner,
      folder: null,
    },
    {
      entity_type: "category",
      entity_key: category.name,
      label: category.name,
      data: {},
      shared: false,
      owner: analyst,
      folder: candidates,
    },
  ];
}

/** A workspace's Saved Research: its folders, and the items of both planes, newest first. */
const getSavedResearch = defineState(
  "sourcing.saved",
  (workspace: Workspace): { folders: Folder[]; items: Item[] } => {
    const { id, mode, clock } = workspace;
    const findMember = (role: string) =>
      [...workspace.members.keys()].find((userId) => workspace.members.get(userId) === role);
    const owner = findMember("owner");
    const analyst = findMember("analyst");
    // The samples need an owner and an analyst to belong to. Without either, or during setup, the
    // workspace starts empty.
    if (mode === "setup" || !owner || !analyst) return { folders: [], items: [] };

    const folders = createSampleFolders(workspace, owner, analyst);
    // Replaces the folder object with its id. Dates go back one day per position: item 0 is 0.3
    // days old, item 2 is 2.3 days old. Items without a source in their data, such as the sample
    // brand, go to the Amazon plane.
    const items = createSampleItems(workspace, owner, analyst, folders).map(
      ({ folder, ...item }, i): Item => ({
        ...item,
        id: createUuid(`${id} saved ${i}`),
        workspace_id: folder?.id ?? null,
        created_at: toIsoString(clock.now() - (i + 0.3) * DAY),
        notes: null,
        plane: item.data.source === "keepa_research" ? "keepa" : "amazon",
      }),
    );
    return { folders: Object.values(folders), items };
  },
);

/**
 * Has no exception for admins: a colleague's private record is hidden from them too.
 */
const isVisible = (record: { shared: boolean }, owner: string, { user }: Member) =>
  record.shared || owner === user.id;
/**
 * The manage permission extends to records of others, but the routes look a record up by
 * visibility first, so in practice it reaches just the shared ones.
 */
const canChange = (owner: string, member: Member) =>
  owner === member.user.id || hasPermission(member, "manage");

/**
 * Returns a new array that holds the stored objects themselves. Edits to an item therefore
 * persist, but removing one must go through the stored list.
 */
const getItems = (member: Member, plane: DataPlane) =>
  getSavedResearch(member.workspace).items.filter((it) => it.plane === plane);
const getVisibleFolders = (member: Member) =>
  getSavedResearch(member.workspace).folders.filter((it) => isVisible(it, it.created_by, member));

const toItemResponse = ({ plane: _, owner, ...item }: Item, { user }: Member): SavedItem => ({
  ...item,
  mine: owner === user.id,
});
/**
 * Counts items of both planes, without those that the member can't see.
 */
const toFolderResponse = (folder: Folder, member: Member): SavedFolder => ({
  ...folder,
  items: getSavedResearch(member.workspace).items.filter(
    (it) => it.workspace_id === folder.id && isVisible(it, it.owner, member),
  ).length,
});

/**
 * A missing folder and a colleague's private one get the same answer, so the reply doesn't reveal
 * that a private folder exists. The 403 is left for folders that the member can see.
 */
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

/**
 * Null, undefined and an empty string pass, as they name no folder.
 */
function requireFolder(member: Member, id: string | null | undefined) {
  if (id && !getVisibleFolders(member).some((it) => it.id === id))
    rejectRequest(404, "This folder was deleted.");
}

/**
 * The folder is part of the comparison, so one product can be saved in several folders. ASINs
 * ignore case: "b0test0001" equals "B0TEST0001". Other keys must match exactly.
 */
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
    // The parsed body holds just the three folder fields, so the spread can't replace the id or
    // the creator.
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
    // The spread comes last, so that its null target replaces the name of a private folder.
    member.addAuditDetails({ target: folder.name, ...getAuditDetails(folder) });
    folders.splice(folders.indexOf(folder), 1);
    // Covers the items of every member and both planes. Otherwise they would point to a folder
    // that no longer exists.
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
      // Of 5 items in a folder, 2 of them private to colleagues, this gives items 3 and
      // others_private 2. Items without a folder form a group with workspace_id null.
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
    // Just the label and data are refreshed. The shared value of the input is ignored here, which
    // is why the audit details above come from the existing item.
    if (existingItem)
      return toItemResponse(Object.assign(existingItem, { label: input.label, data: input.data }), member);
    const item: Item = { ...newItem, id: randomUUID(), created_at: toIsoString(member.now), notes: null };
    items.unshift(item);
    return respondCreated(toItemResponse(item, member));
  }),
  patch("[/keepa]/saved/:item", { permission: "work", audit: "saved_item.update" }, (member) => {
    const changes = member.parseBody(itemChanges);
    // A missing workspace_id leaves the folder as it is, while null takes the item out of its
    // folder.
    requireFolder(member, changes.workspace_id);
    const item = requireEditableItem(member, member.plane, member.params.item);
    member.addAuditDetails(getAuditDetails(item));
    return toItemResponse(Object.assign(item, changes), member);
  }),
  del("[/keepa]/saved/:item", { permission: "work", audit: "saved_item.delete" }, (member) => {
    const { items } = getSavedResearch(member.workspace);
    const item = requireEditableItem(member, member.plane, member.params.item);
    member.addAuditDetails({ target: item.label, ...getAuditDetails(item) });
    // indexOf compares by identity, which works because requireEditableItem returns the stored
    // object and not a copy.
    items.splice(items.indexOf(item), 1);
  }),
];
