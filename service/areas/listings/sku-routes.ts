/*
 * Serves the routes that check a typed SKU and that list, preview, create, update and delete a
 * workspace's SKU formats. The handlers parse the input and leave the rules for patterns and names
 * to sku-formats.ts, while submissions.ts supplies the taken SKUs. Saved formats are returned with
 * an example for the account's current day.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { SkuCheck, SkuPreview } from "#core/api/records/listings.ts";
import { toIsoString } from "#service/kernel/clock.ts";
import { del, get, post, put, respondCreated } from "#service/kernel/route.ts";
import { getAccount } from "#service/shop/account.ts";
import { formatFields, previewQuery } from "./fields.ts";
import { getImportTime } from "./listings.ts";
import {
  findSkuProblem,
  getFormats,
  previewSku,
  requireFormat,
  SAMPLE_VALUES,
  saveFormat,
  toFormatRecord,
} from "./sku-formats.ts";
import { getTakenSkus } from "./submissions.ts";

export const skuRoutes = [
  get("/listings/sku-check", "listings.see", ({ workspace, parseQuery }): SkuCheck => {
    const { sku } = parseQuery(z.object({ sku: z.string() }));
    const problem = findSkuProblem(sku);
    const importTime = getImportTime(workspace);
    // Validity covers the form of the SKU alone, so one SKU can be both valid and taken.
    return {
      sku,
      valid: !problem,
      taken: getTakenSkus(workspace).has(sku),
      problems: problem ? [problem] : [],
      listings_synced_at: importTime ? toIsoString(importTime) : null,
    };
  }),
  get("/listings/sku-templates", "listings.see", ({ workspace }) =>
    getFormats(workspace).map((format) => toFormatRecord(format, getAccount(workspace).today)),
  ),
  get(
    "/listings/sku-templates/preview",
    "listings.preview_template",
    ({ workspace, parseQuery }): SkuPreview => {
      const { pattern, template_id, asin, condition, fulfillment, cost, supplier } = parseQuery(previewQuery);
      // A pattern that isn't saved yet has no matching format, so its preview uses number 1. An
      // unknown ID does the same instead of being rejected.
      const next_seq = getFormats(workspace).find(({ id }) => id === template_id)?.next_seq ?? 1;
      // For a real product, the example only uses the values that were entered. Otherwise, it uses sample values.
      const values = asin
        ? { asin, cost, supplier }
        : { ...SAMPLE_VALUES, ...(cost && { cost }), ...(supplier && { supplier }) };
      const preview = previewSku(
        { pattern, next_seq },
        { ...values, condition, fulfillment },
        getAccount(workspace).today,
      );
      // Compares with the listed and reserved SKUs, the same set that a typed SKU is checked
      // against. Generated SKUs avoid the wider set from getUsedSkus.
      return { ...preview, taken: getTakenSkus(workspace).has(preview.sku ?? "") };
    },
  ),
  post(
    "/listings/sku-templates",
    { permission: "listings.templates", audit: "sku_template.create" },
    ({ workspace, parseBody }) =>
      respondCreated(
        saveFormat(workspace, randomUUID(), parseBody(formatFields), getAccount(workspace).today),
      ),
  ),
  put(
    "/listings/sku-templates/:id",
    { permission: "listings.templates", audit: "sku_template.update" },
    ({ workspace, params, parseBody }) => {
      // An unknown ID has to be rejected here, because saveFormat would treat it as new and add a
      // format under it.
      const { id } = requireFormat(workspace, params.id);
      return saveFormat(workspace, id, parseBody(formatFields), getAccount(workspace).today);
    },
  ),
  del(
    "/listings/sku-templates/:id",
    { permission: "listings.templates", audit: "sku_template.delete" },
    ({ workspace, params, addAuditDetails }) => {
      // Also protects the removal below: for a format that isn't in the list, indexOf gives -1,
      // and splice would then remove the last one.
      const format = requireFormat(workspace, params.id);
      const formats = getFormats(workspace);
      formats.splice(formats.indexOf(format), 1);
      addAuditDetails({ target: format.name });
    },
  ),
];
