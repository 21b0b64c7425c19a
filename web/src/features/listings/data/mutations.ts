import { after } from "#core/api/after.ts";
import { listingsApi, listingsKeys } from "#core/api/operations/listings.ts";
import type {
  ListingBatch,
  OfferPayload,
  PriceChange,
  SkuTemplate,
  SkuTemplateFields,
} from "#core/api/records/listings.ts";
import { type Edit, saveListed } from "#ui/form/read-then-write.ts";
import { useWrite, type Write, type WriteOptions } from "#ui/hooks/use-write.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { toastListingError } from "./listing-errors.ts";

type Definition<Input, Answer> = Pick<WriteOptions<Input, Answer>, "send" | "stores" | "refreshes">;

const OWN = [listingsKeys.all];

const write = <Input, Answer>(
  send: (input: Input) => Promise<Answer>,
  stores?: Definition<Input, Answer>["stores"],
): Definition<Input, Answer> => ({ send, stores, refreshes: OWN });

type AmazonOptions<Input, Answer> = Pick<Definition<Input, Answer>, "stores"> & {
  onlyAsks?(input: Input): boolean;
};

/**
 * Creates a write that can change something on Amazon. It also refetches the data of other pages that show the change.
 */
const toAmazon = <Input, Answer>(
  send: (input: Input) => Promise<Answer>,
  { stores, onlyAsks }: AmazonOptions<Input, Answer> = {},
) => ({
  send,
  stores,
  refreshes: (input: Input) => (onlyAsks?.(input) ? OWN : after.price),
});

/**
 * Amazon's response to an offer also says whether the seller may sell the product, so this also refetches eligibility
 * data.
 */
function asOffer<Input, Answer>(
  send: (input: Input) => Promise<Answer>,
  options?: AmazonOptions<Input, Answer>,
): Definition<Input, Answer> {
  const { refreshes, ...write } = toAmazon(send, options);
  return { ...write, refreshes: (input) => [...refreshes(input), ...after.analysis] };
}

const underItsId = ({ id }: ListingBatch) => listingsKeys.batch(id);

const templateFields = ({ name, pattern, is_default }: SkuTemplateFields) => ({ name, pattern, is_default });

const saveTemplate = ({ id, ...edit }: Edit<SkuTemplateFields> & { id?: string }) =>
  saveListed(id, {
    list: listingsApi.templates,
    wholeOf: templateFields,
    create: listingsApi.createTemplate,
    update: listingsApi.updateTemplate,
  })(edit);

/** All of these except the search refetch the listings data afterward. */
export const listingsMutations = {
  offer: asOffer(listingsApi.offer, { onlyAsks: ({ mode }) => mode === "validate" }),
  saveDraft: write(listingsApi.saveDraft),
  updateDraft: write(({ id, body }: { id: string; body: OfferPayload }) => listingsApi.updateDraft(id, body)),
  deleteDraft: write(listingsApi.deleteDraft),
  submitDraft: asOffer(listingsApi.submitDraft),
  validateDraft: asOffer(listingsApi.validateDraft, { onlyAsks: () => true }),
  checkStatus: toAmazon(listingsApi.checkStatus),
  importListings: toAmazon((_: undefined) => listingsApi.importListings()),
  lookupCatalog: write(listingsApi.lookupCatalog, (_, asin) => listingsKeys.catalog(asin)),
  fetchBuyBox: write(listingsApi.fetchBuyBox, (_, asin) => listingsKeys.buyBox(asin)),
  searchProductTypes: { send: listingsApi.searchProductTypes },
  fetchProductType: write(listingsApi.fetchProductType, (_, name) => listingsKeys.productType(name)),
  changePrice: toAmazon(
    ({ id, ...change }: PriceChange & { id: string }) => listingsApi.changePrice(id, change),
    { onlyAsks: ({ validate_only }) => validate_only },
  ),
  deleteListing: toAmazon(({ id, confirmSku }: { id: string; confirmSku: string }) =>
    listingsApi.deleteListing(id, confirmSku),
  ),
  saveTemplate: write(saveTemplate),
  makeDefaultTemplate: write((template: SkuTemplate) => {
    const before = templateFields(template);
    return saveTemplate({ id: template.id, edited: { ...before, is_default: true }, before });
  }),
  deleteTemplate: write(({ id }: SkuTemplate) => listingsApi.deleteTemplate(id)),
  uploadBatch: write(listingsApi.uploadBatch, underItsId),
  submitBatch: asOffer(listingsApi.submitBatch, { stores: underItsId }),
  retryBatch: asOffer(listingsApi.retryBatch, { stores: underItsId }),
};

interface PageOptions<Input, Answer>
  extends Pick<WriteOptions<Input, Answer>, "says" | "onSuccess" | "key" | "waitsForRefresh"> {
  /** The toast for an error without a message. */
  fallback?: string;
}

/** Runs one of `listingsMutations`, and shows its result as a toast. */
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

/**
 * In aura, clears the errors of related writes when one of them starts. In sleek, an error stays until its own write
 * runs again.
 */
export const clearFailures = byLayout<(...writes: Failing[]) => void>(
  () => {},
  (...writes) => {
    for (const { error, reset } of writes) if (error) reset();
  },
);
