/*
 * Holds the text, filters and error message of the seller search and turns them into requests. The
 * text is split and classified on each render, and that one classification supplies both the size
 * message shown while typing and the branch taken on submit. Starting values come from the
 * `finder` URL parameter, and draft recovery can then replace the text. The requests and their
 * results belong to the `requests` object passed in.
 */
import { useState } from "react";
import { flushSync } from "react-dom";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { invalidNumberFields, NUMBER_OR_BLANK_MESSAGE } from "#ui/controls/typed-number.ts";
import { useDraftRecovery } from "#ui/form/draft-recovery.ts";
import { useForm } from "#ui/form/use-form.ts";
import {
  checkLookupSize,
  classifySellerInput,
  parseSellerFinderParam,
  splitEntries,
} from "../seller-search.ts";
import {
  SELLER_FINDER_DEFAULTS,
  SELLER_FINDER_NUMBER_FIELDS,
  type SellerFinderForm,
  sellerFinderFormOf,
  sellerFinderSchema,
  sellerSearchBody,
} from "./finder-form.ts";
import type { SellerRequests } from "./use-seller-requests.tsx";

export type SellerFinder = ReturnType<typeof useSellerFinder>;

/**
 * Manages the search field and its filters. Depending on the text, submitting it starts a search, looks up sellers by
 * ID, or passes ASINs to `onAsins`.
 */
export function useSellerFinder(requests: SellerRequests, onAsins: (asins: string[]) => void) {
  const searchParams = useSearchParams();
  // The initializer runs once, on mount, so later changes to the URL don't overwrite what the user
  // has typed. The result is null when there is no saved search to fill in.
  const [savedQuery] = useState(() => parseSellerFinderParam(searchParams.get("finder")));
  const [text, setText] = useState(savedQuery?.search ?? "");
  const [showsFilters, setShowsFilters] = useState(savedQuery !== null);
  const [error, setError] = useState<string | null>(null);
  const form = useForm({
    unsavedName: false,
    schema: sellerFinderSchema,
    defaults: sellerFinderFormOf(savedQuery ?? {}),
    validateOn: "change",
  });

  useDraftRecovery(
    () => "seller finder",
    () => (text || form.isDirty ? { text, hasFilters: form.isDirty } : undefined),
    (draft) => {
      setText(draft.text);
      // Show the restored filters, because the next search uses them and costs tokens.
      if (draft.hasFilters) setShowsFilters(true);
    },
  );

  const entries = splitEntries(text);
  const inputKind = classifySellerInput(entries);
  // Null means the text isn't a list of sellers. `submit` relies on the three outcomes: an
  // acceptable lookup, one whose size is refused with a message, and no lookup at all.
  const lookupSize = inputKind === "sellers" ? checkLookupSize(entries) : null;

  function submit(): void {
    setError(null);
    const values = form.getValues();
    // Runs before the kind of input is considered, so an invalid number filter stops ID lookups
    // and ASINs as well as searches.
    const invalidFields = invalidNumberFields(
      values,
      SELLER_FINDER_NUMBER_FIELDS.map(({ name }) => name),
    );
    if (invalidFields.length > 0) {
      setError(
        `Fix the highlighted filter${invalidFields.length > 1 ? "s" : ""}: ${NUMBER_OR_BLANK_MESSAGE}`,
      );
      // The filter fields aren't in the page while hidden. `flushSync` renders them at once; with
      // an ordinary state update, the next line would look for an element that doesn't exist yet.
      flushSync(() => setShowsFilters(true));
      form.fieldElements.focusFirst(invalidFields);
    } else if (lookupSize?.ok) requests.lookUp(entries);
    else if (lookupSize) setError(lookupSize.message);
    else if (inputKind === "asins") onAsins(entries);
    else requests.search(sellerSearchBody(text, values));
  }

  /** Searches with only these filters. */
  function quickSearch(filters: Partial<SellerFinderForm>): void {
    // Starting from the defaults clears whatever filters were set before, so `filters` needs to
    // name only the ones that differ.
    const values = { ...SELLER_FINDER_DEFAULTS, ...filters };
    form.reset(values);
    setShowsFilters(true);
    setText("");
    // Passes an empty string and `values` directly, because `text` in this call still holds the
    // old text until the next render.
    requests.search(sellerSearchBody("", values));
  }

  // `hasUnrunSavedSearch` turns false once any search or lookup has returned a result, even if it
  // wasn't the saved one.
  return {
    text,
    setText,
    form,
    showsFilters,
    setShowsFilters,
    lookupSize,
    error,
    pending: requests.pending,
    hasUnrunSavedSearch: savedQuery !== null && !requests.results.search && !requests.results.lookup,
    submit,
    quickSearch,
  };
}
