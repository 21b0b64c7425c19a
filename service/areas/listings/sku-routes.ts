import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { SkuCheck, SkuPreview } from "#core/api/records/listings.ts";
import { iso } from "#service/kernel/clock.ts";
import { created, del, get, post, put } from "#service/kernel/route.ts";
import { accountOf } from "#service/shop/account.ts";
import { formatFields, previewQuery } from "./fields.ts";
import { importedAt } from "./listings.ts";
import {
  findFormat,
  formatRecord,
  formatsOf,
  previewSku,
  SAMPLE_VALUES,
  saveFormat,
  skuProblem,
} from "./sku-formats.ts";
import { takenSkus } from "./submissions.ts";

export const skuRoutes = [
  get("/listings/sku-check", "listings.see", ({ workspace, query }): SkuCheck => {
    const { sku } = query(z.object({ sku: z.string() }));
    const problem = skuProblem(sku);
    const at = importedAt(workspace);
    return {
      sku,
      valid: !problem,
      taken: takenSkus(workspace).has(sku),
      problems: problem ? [problem] : [],
      listings_synced_at: at ? iso(at) : null,
    };
  }),
  get("/listings/sku-templates", "listings.see", ({ workspace }) =>
    formatsOf(workspace).map((format) => formatRecord(format, accountOf(workspace).today)),
  ),
  get("/listings/sku-templates/preview", "listings.preview_template", ({ workspace, query }): SkuPreview => {
    const { pattern, template_id, asin, condition, fulfillment, cost, supplier } = query(previewQuery);
    const next_seq = formatsOf(workspace).find(({ id }) => id === template_id)?.next_seq ?? 1;
    // For a real product, the example only uses the values that were entered. Otherwise, it uses sample values.
    const known = asin
      ? { asin, cost, supplier }
      : { ...SAMPLE_VALUES, ...(cost && { cost }), ...(supplier && { supplier }) };
    const preview = previewSku(
      { pattern, next_seq },
      { ...known, condition, fulfillment },
      accountOf(workspace).today,
    );
    return { ...preview, taken: takenSkus(workspace).has(preview.sku ?? "") };
  }),
  post(
    "/listings/sku-templates",
    { right: "listings.templates", audit: "sku_template.create" },
    ({ workspace, body }) =>
      created(saveFormat(workspace, randomUUID(), body(formatFields), accountOf(workspace).today)),
  ),
  put(
    "/listings/sku-templates/:id",
    { right: "listings.templates", audit: "sku_template.update" },
    ({ workspace, params, body }) => {
      const { id } = findFormat(workspace, params.id);
      return saveFormat(workspace, id, body(formatFields), accountOf(workspace).today);
    },
  ),
  del(
    "/listings/sku-templates/:id",
    { right: "listings.templates", audit: "sku_template.delete" },
    ({ workspace, params, note }) => {
      const format = findFormat(workspace, params.id);
      const all = formatsOf(workspace);
      all.splice(all.indexOf(format), 1);
      note({ target: format.name });
    },
  ),
];
