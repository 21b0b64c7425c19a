import { useState } from "react";
import { flushSync } from "react-dom";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { invalidNumberFields, NUMBER_OR_BLANK_MESSAGE } from "#ui/controls/typed-number.ts";
import { useCutOffWork } from "#ui/form/cut-off-work.ts";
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
  const query = useSearchParams();
  const [saved] = useState(() => parseSellerFinderParam(query.get("finder")));
  const [text, setText] = useState(saved?.search ?? "");
  const [showsFilters, setShowsFilters] = useState(saved !== null);
  const [error, setError] = useState<string | null>(null);
  const form = useForm({
    unsaved: false,
    schema: sellerFinderSchema,
    defaults: sellerFinderFormOf(saved ?? {}),
    checks: "change",
  });

  useCutOffWork(
    () => "seller finder",
    () => (text || form.isDirty ? { text, hasFilters: form.isDirty } : undefined),
    (left) => {
      setText(left.text);
      // Show the restored filters, because the next search uses them and costs tokens.
      if (left.hasFilters) setShowsFilters(true);
    },
  );

  const entries = splitEntries(text);
  const kind = classifySellerInput(entries);
  const lookupSize = kind === "sellers" ? checkLookupSize(entries) : null;

  function submit(): void {
    setError(null);
    const values = form.getValues();
    const invalid = invalidNumberFields(
      values,
      SELLER_FINDER_NUMBER_FIELDS.map(({ name }) => name),
    );
    if (invalid.length > 0) {
      setError(`Fix the highlighted filter${invalid.length > 1 ? "s" : ""}: ${NUMBER_OR_BLANK_MESSAGE}`);
      flushSync(() => setShowsFilters(true));
      form.places.focusFirst(invalid);
    } else if (lookupSize?.ok) requests.lookUp(entries);
    else if (lookupSize) setError(lookupSize.message);
    else if (kind === "asins") onAsins(entries);
    else requests.search(sellerSearchBody(text, values));
  }

  /** Searches with only these filters. */
  function quickSearch(filters: Partial<SellerFinderForm>): void {
    const values = { ...SELLER_FINDER_DEFAULTS, ...filters };
    form.reset(values);
    setShowsFilters(true);
    setText("");
    requests.search(sellerSearchBody("", values));
  }

  return {
    text,
    setText,
    form,
    showsFilters,
    setShowsFilters,
    lookupSize,
    error,
    pending: requests.pending,
    isSavedUnrun: saved !== null && !requests.shown.found && !requests.shown.lookup,
    submit,
    quickSearch,
  };
}
