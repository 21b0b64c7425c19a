import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { KeywordList } from "#core/api/records/market.ts";
import { random } from "#service/kernel/random.ts";
import { found, refuse } from "#service/kernel/refusal.ts";
import { type Context, created, del, get, post, put } from "#service/kernel/route.ts";
import { stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { EXAMPLE } from "#service/world/products.ts";
import { capitalize } from "#shared/format.ts";
import { keywordsField } from "./keyword-analysis.ts";
import { searchTermsOf } from "./listing-text.ts";

const lists = stateOf("market.keyword-lists", (workspace: Workspace): KeywordList[] => {
  const { world, sample } = workspace;
  if (sample !== "live" && sample !== "demo") return [];
  const dice = random(`keyword lists ${workspace.id}`);
  const products = [world.product(EXAMPLE.asin) ?? [], dice.sample(world.products, 2)].flat();
  const byKind = new Map(products.map((product) => [searchTermsOf(product)[0]!, product]));
  return Array.from(byKind, ([kind, product]) => ({
    id: dice.uuid(),
    name: `${capitalize(kind)} keywords`,
    keywords: [
      ...searchTermsOf(product).slice(0, 2),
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

const listFields = z.object({
  name: z.string().trim().min(1).max(120),
  keywords: keywordsField.max(2000, "A list can have at most 2,000 keywords."),
  asins: z.array(z.string().trim().toUpperCase().max(20)).max(200, "A list can have at most 200 ASINs."),
});

function fieldsOf({ workspace, body }: Context, own?: KeywordList) {
  const fields = body(listFields);
  if (lists(workspace).some((list) => list !== own && list.name.toLowerCase() === fields.name.toLowerCase()))
    refuse(409, `There's already a keyword list named “${fields.name}”.`);
  return fields;
}

const listOf = (workspace: Workspace, id: string) =>
  found(
    lists(workspace).find((list) => list.id === id),
    "This keyword list no longer exists.",
  );

export const keywordListRoutes = [
  get("/keywords/lists", "member", ({ workspace }) => lists(workspace)),
  post("/keywords/lists", { right: "work", audit: "keyword_list.create" }, (member) => {
    const list = { id: randomUUID(), ...fieldsOf(member) };
    lists(member.workspace).push(list);
    return created(list);
  }),
  put("/keywords/lists/:id", { right: "work", audit: "keyword_list.update" }, (member) => {
    const list = listOf(member.workspace, member.params.id);
    return Object.assign(list, fieldsOf(member, list));
  }),
  del(
    "/keywords/lists/:id",
    { right: "work", audit: "keyword_list.delete" },
    ({ workspace, params, note }) => {
      const list = listOf(workspace, params.id);
      lists(workspace).splice(lists(workspace).indexOf(list), 1);
      note({ target: list.name });
    },
  ),
];
