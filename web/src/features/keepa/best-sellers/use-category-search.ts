import { useEffect, useRef, useState } from "react";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaCategoryMatch } from "#core/api/records/keepa.ts";
import { useDebouncedValue } from "#ui/hooks/use-debounced-value.ts";

/** Searches while the user types. Each search costs a token, so the same text isn't searched twice in a row. */
export function useCategorySearch(initial?: KeepaCategoryMatch) {
  const [text, setText] = useState(initial?.name ?? "");
  const [matches, setMatches] = useState(initial && [initial]);
  const [searching, setSearching] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const term = useDebouncedValue(text.trim(), 600);
  const searched = useRef(term);

  useEffect(() => {
    if (term.length < 3 || term === searched.current) return;
    searched.current = term;
    let isWanted = true;
    setSearching(true);
    setFailure(null);
    keepaApi
      .categories(term)
      .then(
        ({ categories }) => isWanted && setMatches(categories),
        (error) => isWanted && setFailure(keepaErrorText(error)),
      )
      .finally(() => isWanted && setSearching(false));
    return () => {
      isWanted = false;
      setSearching(false);
    };
  }, [term]);

  return { text, setText, matches, searching, failure };
}
