/*
 * Covers the life of a marketplace listing, from SKU templates and drafts to submissions, batches
 * and price changes. `listingsApi` separates requests for stored data from those that involve
 * Amazon, and several records have one method for each: `catalog` reads what is stored, and
 * `lookupCatalog` asks for it anew. Both return the same type, so a fresh answer can take the
 * place of the stored one. `listingsKeys` holds the matching keys, which share the first element
 * "listings".
 */
import { apiClient } from "../client.ts";
import { createKeyTable } from "../key-table.ts";
import type {
  BatchUpload,
  BuyBoxRecord,
  CatalogRecord,
  Listing,
  ListingBatch,
  ListingBatchSummary,
  ListingImport,
  ListingList,
  ListingSubmission,
  ListingsQuery,
  OfferPayload,
  OfferRequest,
  PriceChange,
  ProductTypeDefinition,
  ProductTypeSearch,
  ProductTypeSuggestions,
  SkuCheck,
  SkuPreview,
  SkuPreviewQuery,
  SkuTemplate,
  SkuTemplateFields,
  SubmissionList,
  SubmissionsQuery,
} from "../records/listings.ts";
import { path } from "./path.ts";

export const listingsApi = {
  // Stored data
  list: (query: ListingsQuery = {}) => apiClient.get<ListingList>("/listings", { query }),
  listing: (id: string) => apiClient.get<Listing>(path`/listings/items/${id}`),
  submissions: (query: SubmissionsQuery = {}) =>
    apiClient.get<SubmissionList>("/listings/submissions", { query }),
  submission: (id: string) => apiClient.get<ListingSubmission>(path`/listings/submissions/${id}`),
  catalog: (asin: string) => apiClient.get<CatalogRecord>(path`/listings/catalog/${asin}`),
  // Reads the stored record with GET. `fetchBuyBox` is the one that requests new data.
  buyBox: (asin: string) => apiClient.get<BuyBoxRecord>(path`/listings/buy-box/${asin}`),
  productType: (name: string) => apiClient.get<ProductTypeDefinition>(path`/listings/product-types/${name}`),
  // The SKU goes in the query and not in the path, so this check has no record ID.
  skuCheck: (sku: string) => apiClient.get<SkuCheck>("/listings/sku-check", { query: { sku } }),
  templates: () => apiClient.get<SkuTemplate[]>("/listings/sku-templates"),
  batches: () => apiClient.get<ListingBatchSummary[]>("/listings/batches"),
  batch: (id: string) => apiClient.get<ListingBatch>(path`/listings/batches/${id}`),
  createTemplate: (body: SkuTemplateFields) =>
    apiClient.post<SkuTemplate>("/listings/sku-templates", { body }),
  // Sends the complete template fields, the same type that `createTemplate` takes.
  updateTemplate: (id: string, body: SkuTemplateFields) =>
    apiClient.put<SkuTemplate>(path`/listings/sku-templates/${id}`, { body }),
  deleteTemplate: (id: string) => apiClient.delete(path`/listings/sku-templates/${id}`),
  previewTemplate: (query: SkuPreviewQuery) =>
    apiClient.get<SkuPreview>("/listings/sku-templates/preview", { query }),
  // Answers with a `ListingSubmission`, because a draft is handled as a submission from the start.
  // Its ID is therefore what `submitDraft`, `validateDraft` and `checkStatus` take.
  saveDraft: (body: OfferPayload) => apiClient.post<ListingSubmission>("/listings/drafts", { body }),
  updateDraft: (id: string, body: OfferPayload) =>
    apiClient.put<ListingSubmission>(path`/listings/drafts/${id}`, { body }),
  // Drafts are created and updated under `/listings/drafts` but deleted under
  // `/listings/submissions`.
  deleteDraft: (id: string) => apiClient.delete(path`/listings/submissions/${id}`),
  uploadBatch: (body: BatchUpload) => apiClient.post<ListingBatch>("/listings/batches", { body }),

  // Requests to Amazon
  offer: (body: OfferRequest) => apiClient.post<ListingSubmission>("/listings/offers", { body }),
  // Flagged `isSentToAmazon`, while `validateDraft` and `checkStatus` are flagged `isFetch`. Keep
  // them apart: this one submits the offer, and the other two ask about it.
  submitDraft: (id: string) =>
    apiClient.post<ListingSubmission>(path`/listings/submissions/${id}/submit`, { isSentToAmazon: true }),
  validateDraft: (id: string) =>
    apiClient.post<ListingSubmission>(path`/listings/submissions/${id}/validate`, { isFetch: true }),
  checkStatus: (id: string) =>
    apiClient.post<ListingSubmission>(path`/listings/submissions/${id}/check`, { isFetch: true }),
  importListings: () => apiClient.post<ListingImport>("/listings/import", { isFetch: true }),
  lookupCatalog: (asin: string) =>
    apiClient.post<CatalogRecord>(path`/listings/catalog/${asin}/lookup`, { isFetch: true }),
  fetchBuyBox: (asin: string) =>
    apiClient.post<BuyBoxRecord>(path`/listings/buy-box/${asin}/fetch`, { isFetch: true }),
  searchProductTypes: (body: ProductTypeSearch) =>
    apiClient.post<ProductTypeSuggestions>("/listings/product-types/search", { body, isFetch: true }),
  fetchProductType: (name: string) =>
    apiClient.post<ProductTypeDefinition>(path`/listings/product-types/${name}/fetch`, { isFetch: true }),
  // Flagged `isIdempotent`, since asking for the same price again leads to the same price.
  changePrice: (id: string, body: PriceChange) =>
    apiClient.post<ListingSubmission>(path`/listings/items/${id}/price`, { body, isIdempotent: true }),
  // Deletion is a POST and not a DELETE, so that the confirming SKU can go in the body. Pass what
  // the user confirmed, and don't fill it in from the listing, or the confirmation means nothing.
  deleteListing: (id: string, confirmSku: string) =>
    apiClient.post<ListingSubmission>(path`/listings/items/${id}/delete`, {
      body: { confirm_sku: confirmSku },
    }),
  // Takes the ID of a batch that `uploadBatch` has stored, because uploading and submitting are
  // separate requests.
  submitBatch: (id: string) => apiClient.post<ListingBatch>(path`/listings/batches/${id}/submit`),
  retryBatch: (id: string) => apiClient.post<ListingBatch>(path`/listings/batches/${id}/retry`),
};

export const listingsKeys = createKeyTable({
  all: ["listings"],
  list: (query: ListingsQuery) => ["listings", "list", query],
  // The second element is "item" for one listing and "list" for the filtered lists, so the two
  // kinds can't collide.
  listing: (id: string) => ["listings", "item", id],
  submissions: (query: SubmissionsQuery) => ["listings", "submissions", query],
  submission: (id: string) => ["listings", "submission", id],
  catalog: (asin: string) => ["listings", "catalog", asin],
  buyBox: (asin: string) => ["listings", "buy-box", asin],
  productType: (name: string) => ["listings", "product-type", name],
  templates: ["listings", "templates"],
  batches: ["listings", "batches"],
  batch: (id: string) => ["listings", "batch", id],
  skuCheck: (sku: string) => ["listings", "sku-check", sku],
  // The query is turned into a string, so the key depends on the order of its properties: `{ a: 1,
  // b: 2 }` and `{ b: 2, a: 1 }` differ. Properties that are undefined are left out.
  skuPreview: (query: SkuPreviewQuery) => ["listings", "sku-preview", JSON.stringify(query)],
});
