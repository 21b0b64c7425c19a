/*
 * Renders the panel beside the category tree, with a search by name and the path from the root to
 * the open category. Both parts report the chosen category through the same onOpen callback, where
 * 0 means the root. The path comes from the parent, while the search keeps its own text and
 * results. The rail doesn't change the URL or load a level itself.
 */
import { ChevronRight, Search } from "lucide-react";
import { type ComponentProps, useState } from "react";
import { NAME_SEARCH_LIMIT } from "#core/api/limits.ts";
import { keepaApi } from "#core/api/operations/keepa.ts";
import type { KeepaCategoryLevel } from "#core/api/records/keepa.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { Panel } from "#ui/page/panel.tsx";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { getServiceMessage } from "#ui/status/failure-toasts.ts";
import { MutedParagraph } from "#ui/status/muted-text.tsx";

/**
 * Applies to the trimmed text, so a single letter between spaces is still too short.
 */
const MIN_TERM_LENGTH = 2;
/**
 * Limits the buttons shown, not the request. Of 40 matches, the first 16 appear, in the order the
 * API returned them.
 */
const MAX_MATCHES = 16;
const HEADING_STYLE = "font-semibold text-ink text-section";

interface CategoryRailProps {
  /**
   * Can't be worked out from the path, because the path is also empty while no level has loaded
   * yet.
   */
  isAtTop: boolean;
  /**
   * Runs from the top-level category down to the open one, so the last entry is marked as current.
   * Each entry is indented by 0.75rem more than the one before: 0.75rem at depth 0, 1.5rem at
   * depth 1.
   */
  path: NonNullable<KeepaCategoryLevel["path"]>;
  onOpen: (id: number) => void;
}

/**
 * The rail is next to the category level if there is room. Otherwise, it's above the level, and its two sections are
 * side by side.
 */
export const CategoryRail = ({ isAtTop, path, onOpen }: CategoryRailProps) => (
  <StickyColumn className="@max-5xl/main:static">
    <Panel
      as="aside"
      aria-label="Category tree"
      className="grid @max-5xl/main:grid-cols-[minmax(0,3fr)_minmax(0,2fr)]"
    >
      <section className="grid content-start gap-3 p-panel">
        <div>
          <h2 className={HEADING_STYLE}>Find a category</h2>
          <p className="text-ink-3 text-label">
            The whole Amazon category list. Opening a level costs about 1 Keepa token per 10 categories the
            first time; the same level is free for a week after that.
          </p>
        </div>
        <CategorySearch onOpen={onOpen} />
      </section>
      <section className="border-rule p-panel @5xl/main:border-t @max-5xl/main:border-l">
        <h2 className={HEADING_STYLE}>Path</h2>
        <nav aria-label="Category path" className="-mx-2 mt-1.5 grid justify-items-start">
          <PathEntry isCurrent={isAtTop} onClick={() => onOpen(0)}>
            All of Amazon
          </PathEntry>
          {path.map(({ id, name }, depth) => (
            <PathEntry
              key={id}
              isCurrent={depth === path.length - 1}
              style={{ marginLeft: `${(depth + 1) * 0.75}rem` }}
              onClick={() => onOpen(id)}
            >
              <ChevronRight aria-hidden="true" className="size-3.5 shrink-0 text-ink-3" />
              {name}
            </PathEntry>
          ))}
        </nav>
      </section>
    </Panel>
  </StickyColumn>
);

/**
 * aria-current is left out rather than set to false, because the `aria-[current]` styles match
 * whenever the attribute is present. The caller's props are spread last, so a className passed in
 * would replace all the styles here.
 */
const PathEntry = ({ isCurrent, ...buttonProps }: ComponentProps<"button"> & { isCurrent: boolean }) => (
  <button
    type="button"
    aria-current={isCurrent ? "page" : undefined}
    className="flex items-center gap-1 rounded-ctl px-2 py-1 text-left text-control text-ink-2 transition-colors hover:bg-hover hover:text-ink aria-[current]:font-medium aria-[current]:text-ink"
    {...buttonProps}
  />
);

/** Only searches when the form is submitted, because each search costs a token. */
function CategorySearch({ onOpen }: Pick<CategoryRailProps, "onOpen">) {
  const [text, setText] = useState("");
  // A write hook fits here because the request must wait for run() instead of following the text
  // as it's typed. The form shows the failure itself, under the input, so the hook's own error
  // message is turned off.
  const search = useWrite({ send: (term: string) => keepaApi.categories(term), errorMessage: false });
  // Pending counts as "can't search", so a second submit can't spend another token while the first
  // one is running.
  const canSearch = text.trim().length >= MIN_TERM_LENGTH && !search.pending;
  // Stays unset until a search has answered, which keeps the "no match" message away before that.
  // A response without a category list counts as no matches.
  const matches = search.data && (search.data.categories ?? []);
  return (
    <>
      <form
        className="flex items-center justify-end gap-2 @5xl/main:flex-wrap"
        onSubmit={(event) => {
          // Without this, the browser would submit the form itself and reload the page.
          event.preventDefault();
          // Repeats the button's condition, so the rule also holds for a submit event that doesn't
          // come from the button.
          if (canSearch) search.run(text.trim());
        }}
      >
        <Input
          aria-label="Find a category"
          placeholder="Find a category, e.g. Chef's knives"
          autoComplete="off"
          maxLength={NAME_SEARCH_LIMIT}
          className="h-8 text-ellipsis"
          value={text}
          onChange={({ target }) => setText(target.value)}
          {...PAGE_SEARCH_MARK}
        />
        <Button type="submit" loading={search.pending} disabled={!canSearch}>
          <Search aria-hidden="true" /> Find
        </Button>
      </form>
      {search.error != null && (
        <p role="alert" className="text-label text-negative">
          {getServiceMessage(search.error, "") || "Category search failed"}
        </p>
      )}
      {matches?.length === 0 && <MutedParagraph>No Amazon category matches that name.</MutedParagraph>}
      {matches && matches.length > 0 && (
        <div role="group" aria-label="Matching categories" className="flex flex-wrap gap-1.5">
          {matches.slice(0, MAX_MATCHES).map(({ id, name, products }) => (
            <Button key={id} type="button" size="xs" className="max-w-full" onClick={() => onOpen(id)}>
              <span className="truncate">
                {name}
                {products != null && (
                  <span className="font-normal text-ink-2"> · {formatInteger(products)}</span>
                )}
              </span>
            </Button>
          ))}
        </div>
      )}
    </>
  );
}
