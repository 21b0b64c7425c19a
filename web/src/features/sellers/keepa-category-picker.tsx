/*
 * Lets the user find Keepa root categories by name and build up a selection. The search text and
 * the matches are local, while the selection belongs to the parent and changes only through
 * `onChange`. A search fills the list of matches, clicking a match adds it, and each selected
 * category has its own remove button. Matches stay listed after a click, so several can be added
 * from one search.
 */
import { Search, X } from "lucide-react";
import { useState } from "react";
import { endpoints } from "#core/api/endpoints.ts";
import type { RootCategoryMatch } from "#core/api/records/sellers.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { MutedText } from "#ui/status/muted-text.tsx";
import { useKeepaRequest } from "./use-keepa-request.ts";

/**
 * Applied after the response arrives, so it limits what is listed, not what is requested.
 */
const MAX_MATCHES = 12;

export interface SelectedCategory {
  id: number;
  name: string | null;
}

/**
 * Uses `||` so that an empty name falls back to the ID just as null does: `{ id: 42, name: "" }`
 * gives `42`.
 */
export const categoryName = ({ id, name }: SelectedCategory) => name || String(id);

interface KeepaCategoryPickerProps {
  selection: readonly SelectedCategory[];
  /**
   * Receives a complete new array, never a changed version of `selection`, which is readonly.
   */
  onChange: (selection: SelectedCategory[]) => void;
  disabled?: boolean;
}

export function KeepaCategoryPicker({ selection, onChange, disabled }: KeepaCategoryPickerProps) {
  const [text, setText] = useState("");
  // Undefined until the first search succeeds, which hides the list. An empty array means a search
  // found nothing, and shows the hint to try a broader name.
  const [matches, setMatches] = useState<RootCategoryMatch[]>();
  const search = useKeepaRequest(
    { key: ["sellers", "categories"], send: (term: string) => endpoints.discoverCategories(term) },
    ({ categories }) => setMatches(categories.slice(0, MAX_MATCHES)),
  );
  // Counts characters after trimming, so `" a "` has length 1 and can't be searched, while `"ab"`
  // can.
  const canSearch = !disabled && !search.pending && text.trim().length >= 2;
  // The guard is repeated here because the Enter key calls this function directly, without going
  // through the disabled button.
  const searchCategories = () => canSearch && void search.run(text.trim());

  // Adding a category that is already selected does nothing, which keeps the IDs unique; they
  // serve as React keys and removal filters by them. Only the ID and name are copied, so the
  // product count stays out of the parent's value.
  function addCategory({ id, name }: RootCategoryMatch): void {
    if (!selection.some((category) => category.id === id)) onChange([...selection, { id, name }]);
  }

  // The buttons set `type="button"` because this picker can sit inside a form, where a button
  // without a type would submit it.
  return (
    <div className="grid gap-2">
      <div className="flex max-w-xl items-center gap-2">
        <Input
          aria-label="Find a category"
          placeholder="Category name, e.g. Toys"
          disabled={disabled}
          value={text}
          onChange={(event) => setText(event.target.value)}
          // Only search on Enter outside a form. Inside one, Enter submits the form.
          onKeyDown={({ key, currentTarget }) => key === "Enter" && !currentTarget.form && searchCategories()}
          {...PAGE_SEARCH_MARK}
        />
        <Button
          type="button"
          variant="keepa"
          title="Search Keepa's categories (1 token)"
          loading={search.pending}
          disabled={!canSearch}
          onClick={searchCategories}
        >
          <Search aria-hidden="true" />
          Find
        </Button>
      </div>
      {matches && (
        <ul aria-label="Matching categories" className="flex flex-wrap gap-1.5">
          {matches.map((match) => (
            <li key={match.id}>
              <Button type="button" size="xs" onClick={() => addCategory(match)}>
                {categoryName(match)}{" "}
                {Boolean(match.products) && <MutedText>{formatInteger(match.products)}</MutedText>}
              </Button>
            </li>
          ))}
          {matches.length === 0 && (
            <li className="text-ink-3 text-label">No Keepa categories match. Try a broader name.</li>
          )}
        </ul>
      )}
      {selection.length > 0 && (
        <ul aria-label="Selected categories" className="flex flex-wrap gap-1.5">
          {selection.map((category) => (
            <li
              key={category.id}
              className="flex items-center rounded-tag bg-row-on pl-2 text-ink text-small"
            >
              {categoryName(category)}
              <Button
                type="button"
                variant="plain"
                size="icon-xs"
                aria-label={`Remove ${categoryName(category)}`}
                onClick={() => onChange(selection.filter(({ id }) => id !== category.id))}
              >
                <X aria-hidden="true" />
              </Button>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
