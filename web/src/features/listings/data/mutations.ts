/*
 * Defines the listing writes and the hook that runs them. A definition pairs a request with the
 * query data to refetch afterward, and some also name the query that the response belongs to. The
 * three factories differ in reach: createMutation covers listings data, createAmazonMutation
 * chooses between that and the data a price affects, and createOfferMutation adds eligibility data
 * to that choice. useListingsMutation hands a definition to useWrite and turns its errors into
 * toasts.
 */
import { affectedBy } from "#core/api/affected-by.ts";
import { listingsApi, listingsKeys } from "#core/api/operations/listings.ts";
import type {
  ListingBatch,
  ListingImport,
  OfferPayload,
  PriceChange,
  SkuTemplate,
  SkuTemplateFields,
} from "#core/api/records/listings.ts";
import { createRecordSaver, type Edit } from "#ui/form/read-then-write.ts";
import { useWrite, type Write, type WriteOptions } from "#ui/hooks/use-write.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { toastListingError } from "./listing-errors.ts";

type MutationDefinition<Input, Data> = Pick<
  WriteOptions<Input, Data>,
  "send" | "updatesQuery" | "invalidates"
>;

const LISTINGS_KEYS = [listingsKeys.all];

const createMutation = <Input, Data>(
  send: (input: Input) => Promise<Data>,
  getQueryKey?: MutationDefinition<Input, Data>["updatesQuery"],
): MutationDefinition<Input, Data> => ({ send, updatesQuery: getQueryKey, invalidates: LISTINGS_KEYS });

type AmazonOptions<Input, Data> = Pick<MutationDefinition<Input, Data>, "updatesQuery"> & {
  /**
   * Returns true for an input that only validates. If this is left out, every input counts as a
   * change on Amazon.
   */
  leavesAmazonUnchanged?(input: Input): boolean;
};

/**
 * Creates a write that can change something on Amazon. It also refetches the data of other pages that show the change.
 */
const createAmazonMutation = <Input, Data>(
  send: (input: Input) => Promise<Data>,
  { updatesQuery, leavesAmazonUnchanged }: AmazonOptions<Input, Data> = {},
) => ({
  send,
  updatesQuery,
  // Decided for each call from its input: changePrice with validate_only true refetches just the
  // listings keys, and with false whatever affectedBy.price lists.
  invalidates: (input: Input) => (leavesAmazonUnchanged?.(input) ? LISTINGS_KEYS : affectedBy.price),
});

/**
 * Amazon's response to an offer also says whether the seller may sell the product, so this also refetches eligibility
 * data.
 */
function createOfferMutation<Input, Data>(
  send: (input: Input) => Promise<Data>,
  options?: AmazonOptions<Input, Data>,
): MutationDefinition<Input, Data> {
  const { invalidates, ...amazonMutation } = createAmazonMutation(send, options);
  // Eligibility data is added even for a validation: an offer with mode “validate” refetches
  // LISTINGS_KEYS plus affectedBy.analysis.
  return { ...amazonMutation, invalidates: (input) => [...invalidates(input), ...affectedBy.analysis] };
}

/**
 * Takes the id from the response, because the input of an upload has none. useListingBatch reads
 * under the same key, so the two have to stay in step.
 */
const getBatchKey = ({ id }: ListingBatch) => listingsKeys.batch(id);

/**
 * Drops the id and any other fields of a full SkuTemplate, so that both sides of an edit hold only
 * these three.
 */
const toTemplateFields = ({ name, pattern, is_default }: SkuTemplateFields) => ({
  name,
  pattern,
  is_default,
});

/**
 * The id is optional because a new format has none yet. It is split off so that the saver receives
 * only the edit.
 */
const saveTemplate = ({ id, ...edit }: Edit<SkuTemplateFields> & { id?: string }) =>
  createRecordSaver(id, {
    fetchAll: listingsApi.templates,
    toFullRecord: toTemplateFields,
    create: listingsApi.createTemplate,
    update: listingsApi.updateTemplate,
  })(edit);

/** All of these except the search refetch the listings data afterward. */
export const listingsMutations = {
  offer: createOfferMutation(listingsApi.offer, { leavesAmazonUnchanged: ({ mode }) => mode === "validate" }),
  saveDraft: createMutation(listingsApi.saveDraft),
  updateDraft: createMutation(({ id, body }: { id: string; body: OfferPayload }) =>
    listingsApi.updateDraft(id, body),
  ),
  deleteDraft: createMutation(listingsApi.deleteDraft),
  submitDraft: createOfferMutation(listingsApi.submitDraft),
  validateDraft: createOfferMutation(listingsApi.validateDraft, { leavesAmazonUnchanged: () => true }),
  checkStatus: createAmazonMutation(listingsApi.checkStatus),
  importListings: createAmazonMutation<void, ListingImport>(() => listingsApi.importListings()),
  lookupCatalog: createMutation(listingsApi.lookupCatalog, (_, asin) => listingsKeys.catalog(asin)),
  fetchBuyBox: createMutation(listingsApi.fetchBuyBox, (_, asin) => listingsKeys.buyBox(asin)),
  searchProductTypes: { send: listingsApi.searchProductTypes },
  fetchProductType: createMutation(listingsApi.fetchProductType, (_, name) => listingsKeys.productType(name)),
  changePrice: createAmazonMutation(
    ({ id, ...change }: PriceChange & { id: string }) => listingsApi.changePrice(id, change),
    { leavesAmazonUnchanged: ({ validate_only }) => validate_only },
  ),
  deleteListing: createAmazonMutation(({ id, confirmSku }: { id: string; confirmSku: string }) =>
    listingsApi.deleteListing(id, confirmSku),
  ),
  saveTemplate: createMutation(saveTemplate),
  makeDefaultTemplate: createMutation((template: SkuTemplate) => {
    // The same fields serve as the original and as the base of the edited version, so the two can
    // differ only in is_default. Name and pattern carry no change.
    const fields = toTemplateFields(template);
    return saveTemplate({ id: template.id, edited: { ...fields, is_default: true }, original: fields });
  }),
  deleteTemplate: createMutation(({ id }: SkuTemplate) => listingsApi.deleteTemplate(id)),
  uploadBatch: createMutation(listingsApi.uploadBatch, getBatchKey),
  submitBatch: createOfferMutation(listingsApi.submitBatch, { updatesQuery: getBatchKey }),
  retryBatch: createOfferMutation(listingsApi.retryBatch, { updatesQuery: getBatchKey }),
};

interface ListingsMutationOptions<Input, Data>
  extends Pick<WriteOptions<Input, Data>, "successMessage" | "onSuccess" | "key" | "awaitsRefetch"> {
  /** The toast for an error without a message. */
  fallbackMessage?: string;
}

/** Runs one of `listingsMutations`, and shows its result as a toast. */
export const useListingsMutation = <Input, Data>(
  definition: MutationDefinition<Input, Data>,
  { fallbackMessage, ...options }: ListingsMutationOptions<NoInfer<Input>, NoInfer<Data>> = {},
) =>
  useWrite({
    ...definition,
    ...options,
    errorMessage: false,
    // errorMessage is off because this toast takes its place. Without a fallbackMessage,
    // toastListingError uses its own default, “That didn't work”.
    onError: (error) => toastListingError(error, fallbackMessage),
  });

type WriteError = Pick<Write, "error" | "reset">;

/**
 * Goes by argument order, not by time: given a failed submit and then a failed retry, it returns
 * the submit error. Without any error, the result is undefined.
 */
export const findFirstError = (...writes: WriteError[]) => writes.find(({ error }) => error)?.error;

/**
 * In aura, clears the errors of related writes when one of them starts. In sleek, an error stays until its own write
 * runs again.
 */
export const clearErrors = byLayout<(...writes: WriteError[]) => void>(
  () => {},
  (...writes) => {
    // Writes without an error are skipped, so reset doesn't touch their state.
    for (const { error, reset } of writes) if (error) reset();
  },
);
