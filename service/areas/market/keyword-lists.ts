/*
 * Stores named keyword lists for each workspace and lets members read, create, replace and delete
 * them. All routes work on the array from `getKeywordLists` and change it in place, so they rely
 * on getting the same array with each call. Names are unique within a workspace regardless of
 * case, which `parseFields` checks before anything is changed.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { KeywordList } from "#core/api/records/market.ts";
import { createRandom } from "#service/kernel/random.ts";
import { rejectRequest, requireFound } from "#service/kernel/refusal.ts";
import { type Context, del, get, post, put, respondCreated } from "#service/kernel/route.ts";
import { defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { capitalize } from "#shared/format.ts";
import { keywordsField } from "./keyword-analysis.ts";
import { getKind, getSearchTerms } from "./listing-text.ts";

/**
 * Only live and demo samples start with example lists; other workspaces start empty. The
 * workspace's ID seeds the random choices.
 */
const getKeywordLists = defineState("market.keyword-lists", (workspace: Workspace): KeywordList[] => {
  const { world, sample } = workspace;
  if (sample !== "live" && sample !== "demo") return [];
  const rng = createRandom(`keyword lists ${workspace.id}`);
  const products = [world.findProduct(EXAMPLE_PRODUCT.asin), ...rng.sample(world.products, 2)].filter(
    (product) => product !== undefined,
  );
  // Products of the same kind share a key, and the last one wins. This leaves at most three lists
  // and keeps their names distinct, as the names are made from the kind.
  const productByKind = new Map(products.map((product) => [getKind(product).toLowerCase(), product]));
  return Array.from(productByKind, ([kind, product]) => ({
    id: rng.uuid(),
    name: `${capitalize(kind)} keywords`,
    keywords: [
      ...getSearchTerms(product).slice(0, 2),
      product.size.toLowerCase(),
      "gift",
      "travel",
      "recyclable",
      "good value",
      `best ${kind}`,
    ],
    asins: [product.asin],
  }));
});

/**
 * The name is trimmed before its length is checked, so one made of spaces is rejected. Both arrays
 * may be empty. Zod drops unknown keys, so an `id` in the body can't replace a list's own.
 */
const listFields = z.object({
  name: z.string().trim().min(1).max(120),
  keywords: keywordsField.max(2000, "A list can have at most 2,000 keywords."),
  asins: z.array(z.string().trim().toUpperCase().max(20)).max(200, "A list can have at most 200 ASINs."),
});

/**
 * When updating, pass the stored list itself, because it is recognized by identity. Otherwise,
 * saving a list without renaming it would conflict with its own name.
 */
function parseFields({ workspace, parseBody }: Context, currentList?: KeywordList) {
  const fields = parseBody(listFields);
  if (
    getKeywordLists(workspace).some(
      (list) => list !== currentList && list.name.toLowerCase() === fields.name.toLowerCase(),
    )
  )
    rejectRequest(409, `There's already a keyword list named “${fields.name}”.`);
  return fields;
}

const requireList = (workspace: Workspace, id: string) =>
  requireFound(
    getKeywordLists(workspace).find((list) => list.id === id),
    "This keyword list no longer exists.",
  );

export const keywordListRoutes = [
  get("/keywords/lists", "member", ({ workspace }) => getKeywordLists(workspace)),
  post("/keywords/lists", { permission: "work", audit: "keyword_list.create" }, (context) => {
    const list = { id: randomUUID(), ...parseFields(context) };
    getKeywordLists(context.workspace).push(list);
    return respondCreated(list);
  }),
  put("/keywords/lists/:id", { permission: "work", audit: "keyword_list.update" }, (context) => {
    const list = requireList(context.workspace, context.params.id);
    // The fields are checked before they are assigned, so a rejected request leaves the list as it
    // was. Assigning in place keeps its ID and position.
    return Object.assign(list, parseFields(context, list));
  }),
  del(
    "/keywords/lists/:id",
    { permission: "work", audit: "keyword_list.delete" },
    ({ workspace, params, addAuditDetails }) => {
      // This must come before the removal: for a list that isn't found, `indexOf` would return -1
      // and `splice` would remove the last list.
      const list = requireList(workspace, params.id);
      getKeywordLists(workspace).splice(getKeywordLists(workspace).indexOf(list), 1);
      addAuditDetails({ target: list.name });
    },
  ),
];
