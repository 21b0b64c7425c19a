import { z } from "zod";
import { categoryTerm, searchCategories } from "#service/areas/keepa/categories.ts";
import { KEEPA_READ } from "#service/areas/keepa/reads.ts";
import { get } from "#service/kernel/route.ts";
import { discoveryStatus } from "./status.ts";

export const sellerRoutes = [
  get("/keepa/discover/status", "member", ({ workspace }) => discoveryStatus(workspace)),
  get("/keepa/discover/categories", KEEPA_READ, (member) =>
    searchCategories(member, member.query(z.object({ q: categoryTerm })).q),
  ),
];
