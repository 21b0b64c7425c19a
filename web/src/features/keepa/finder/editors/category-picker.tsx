/*
 * Lets the user choose one category for the search, either showing the current one with a button
 * to remove it or offering a search by name. The selection passed in decides which of the two is
 * rendered, so the picker keeps no copy of the chosen category. A search sends the typed name to
 * the API and lists the first matches as buttons. Picking a match or removing the category goes to
 * the parent through the same callback.
 */
import { Search, X } from "lucide-react";
import { useState } from "react";
import { keepaErrorText } from "#core/api/keepa-errors.ts";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaCategoryMatch, KeepaFinderSelection } from "#core/api/records/keepa.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { FILTER_LABEL_CLASS } from "../../explorer/explorer-layout.tsx";
import { simpleFilterText } from "../../finder-simple-filters.ts";

/**
 * Shared by the visible label and the search input, which takes its accessible name from it.
 */
const LABEL_ID = "finder-category-label";
const MAX_HITS = 8;

interface FinderCategoryPickerProps {
  sel: KeepaFinderSelection;
  /**
   * Names by category id. An id that isn't in here is shown as "#" and the number.
   */
  names: Partial<Record<number, string>>;
  /**
   * Gets null when the category is removed.
   */
  onPick: (category: KeepaCategoryMatch | null) => void;
}

export function FinderCategoryPicker({ sel, names, onPick }: FinderCategoryPickerProps) {
  // The id of the first category in the filter, or an empty string if there is none, which brings
  // up the search.
  const id = simpleFilterText("category", sel);
  return (
    <div className="grid gap-1.5">
      <span id={LABEL_ID} className={FILTER_LABEL_CLASS}>
        Category
      </span>
      {id ? (
        <div className="flex h-field items-center gap-1">
          <Badge>{names[Number(id)] ?? `#${id}`}</Badge>
          <Button
            variant="plain"
            size="icon-xs"
            aria-label="Remove the category"
            onClick={() => onPick(null)}
          >
            <X aria-hidden="true" />
          </Button>
        </div>
      ) : (
        <CategorySearch onPick={onPick} />
      )}
      <p className="text-ink-3 text-label">
        Searching names uses 1 Keepa token, then it is cached for a week.
      </p>
    </div>
  );
}

function CategorySearch({ onPick }: Pick<FinderCategoryPickerProps, "onPick">) {
  const [text, setText] = useState("");
  // Undefined until a search has succeeded, which keeps "No category by that name." from appearing
  // before anything was searched. An empty array does show it.
  const [hits, setHits] = useState<KeepaCategoryMatch[]>();
  const search = useWrite({
    send: keepaApi.categories,
    errorMessage: keepaErrorText,
    onSuccess: ({ categories }) => setHits(categories.slice(0, MAX_HITS)),
  });
  // Needs two characters besides surrounding spaces, and blocks a second request while one is
  // pending, since a search can cost a token.
  const canSearch = text.trim().length >= 2 && !search.pending;

  return (
    <>
      <form
        className="flex items-center gap-2"
        onSubmit={(event) => {
          // Without this, the browser would submit the form itself and reload the page.
          event.preventDefault();
          if (canSearch) search.run(text.trim());
        }}
      >
        <Input
          aria-labelledby={LABEL_ID}
          placeholder="e.g. Kitchen"
          autoComplete="off"
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button
          type="submit"
          size="icon"
          aria-label="Find categories"
          disabled={!canSearch}
          loading={search.pending}
        >
          <Search aria-hidden="true" />
        </Button>
      </form>
      {hits && (
        <ul aria-label="Matching categories" className="flex flex-wrap gap-1.5">
          {hits.map((hit) => (
            <li key={hit.id}>
              <Button size="xs" onClick={() => onPick(hit)}>
                {hit.name}
              </Button>
            </li>
          ))}
          {hits.length === 0 && <li className="text-ink-2 text-label">No category by that name.</li>}
        </ul>
      )}
    </>
  );
}
