/*
 * Holds the search text and runs a debounced category lookup, ignoring replies that a newer term
 * has overtaken.
 */
import { useEffect, useRef, useState } from "react";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaCategoryMatch } from "#core/api/records/keepa.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";

/** Searches while the user types. Each search costs a token, so the same text isn't searched twice in a row. */
export function useCategorySearch(initial?: KeepaCategoryMatch) {
  const [text, setText] = useState(initial?.name ?? "");
  const [matches, setMatches] = useState(initial && [initial]);
  const [isSearching, setSearching] = useState(false);
  const [errorMessage, setErrorMessage] = useState<string | null>(null);
  const term = useDebouncedValue(text.trim(), 600);
  // Starts at the initial term, so a preselected category's name isn't searched on mount.
  const lastTerm = useRef(term);

  useEffect(() => {
    if (term.length < 3 || term === lastTerm.current) return;
    lastTerm.current = term;
    let isLatestSearch = true;
    setSearching(true);
    setErrorMessage(null);
    keepaApi
      .categories(term)
      .then(
        ({ categories }) => isLatestSearch && setMatches(categories),
        (error) => isLatestSearch && setErrorMessage(keepaErrorText(error)),
      )
      .finally(() => isLatestSearch && setSearching(false));
    return () => {
      // Late replies are ignored from here on, including their finally step, so an old search
      // can't stop a newer one's spinner. That is why the spinner is reset here as well.
      isLatestSearch = false;
      setSearching(false);
    };
  }, [term]);

  return { text, setText, matches, isSearching, errorMessage };
}
