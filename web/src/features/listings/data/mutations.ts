import { listingsApi, listingsKeys } from "#core/api/operations/listings.ts";
import type {
  ListingBatch,
  OfferPayload,
  PriceChange,
  SkuTemplateFields,
} from "#core/api/records/listings.ts";
import { byLayout } from "#ui/by-layout.tsx";
import { sendWhole, useWrite, type Write, type WriteOptions } from "#ui/use-write.ts";
import { toastListingError } from "./listing-errors.ts";

type Definition<Input, Answer> = Pick<WriteOptions<Input, Answer>, "send" | "stores" | "refreshes">;

const write = <Input, Answer>(
  send: (input: Input) => Promise<Answer>,
  stores?: Definition<Input, Answer>["stores"],
): Definition<Input, Answer> => ({ send, stores, refreshes: [listingsKeys.all] });

const underItsId = ({ id }: ListingBatch) => listingsKeys.batch(id);

async function readTemplate(id: string): Promise<SkuTemplateFields> {
  const stored = (await listingsApi.templates()).find((template) => template.id === id);
  if (!stored) throw new Error("This format has been deleted meanwhile.");
  return { name: stored.name, pattern: stored.pattern, is_default: stored.is_default };
}

/** Each is sent once, and all but the search refresh everything of the listings afterwards. */
export const listingsMutations = {
  offer: write(listingsApi.offer),
  saveDraft: write(listingsApi.saveDraft),
  updateDraft: write(({ id, body }: { id: string; body: OfferPayload }) => listingsApi.updateDraft(id, body)),
  deleteDraft: write(listingsApi.deleteDraft),
  submitDraft: write(listingsApi.submitDraft),
  validateDraft: write(listingsApi.validateDraft),
  checkStatus: write(listingsApi.checkStatus),
  importListings: write((_: undefined) => listingsApi.importListings()),
  lookupCatalog: write(listingsApi.lookupCatalog, (_, asin) => listingsKeys.catalog(asin)),
  fetchBuyBox: write(listingsApi.fetchBuyBox, (_, asin) => listingsKeys.buyBox(asin)),
  searchProductTypes: { send: listingsApi.searchProductTypes },
  fetchProductType: write(listingsApi.fetchProductType, (_, name) => listingsKeys.productType(name)),
  changePrice: write(({ id, ...change }: PriceChange & { id: string }) =>
    listingsApi.changePrice(id, change),
  ),
  deleteListing: write(({ id, confirmSku }: { id: string; confirmSku: string }) =>
    listingsApi.deleteListing(id, confirmSku),
  ),
  saveTemplate: write(({ id, body }: { id?: string; body: SkuTemplateFields }) =>
    id ? listingsApi.updateTemplate(id, body) : listingsApi.createTemplate(body),
  ),
  makeDefaultTemplate: write((id: string) =>
    sendWhole(
      () => readTemplate(id),
      (body) => listingsApi.updateTemplate(id, body),
    )({ is_default: true }),
  ),
  deleteTemplate: write(listingsApi.deleteTemplate),
  uploadBatch: write(listingsApi.uploadBatch, underItsId),
  submitBatch: write(listingsApi.submitBatch, underItsId),
  retryBatch: write(listingsApi.retryBatch, underItsId),
};

interface PageOptions<Input, Answer> extends Pick<WriteOptions<Input, Answer>, "says" | "onSuccess" | "key"> {
  /** The toast of a failure that brings no words. */
  fallback?: string;
}

/** One of `listingsMutations`, with what the page says about it. */
export const useListingsMutation = <Input, Answer>(
  definition: Definition<Input, Answer>,
  { fallback, ...options }: PageOptions<NoInfer<Input>, NoInfer<Answer>> = {},
) =>
  useWrite({
    ...definition,
    ...options,
    fails: false,
    onError: (error) => toastListingError(error, fallback),
  });

type Failing = Pick<Write, "error" | "reset">;

export const firstFailure = (...writes: Failing[]) => writes.find(({ error }) => error)?.error;

/** For when one of a block's writes starts. Sleek keeps each write's failure until that one is tried again. */
export const clearFailures = byLayout<(...writes: Failing[]) => void>(
  () => {},
  (...writes) => {
    for (const { error, reset } of writes) if (error) reset();
  },
);
