/*
 * Renders the inside of the page map: a search field on top, the areas at the side, page tiles in
 * the middle and a footer that describes the page last pointed at or focused. One component holds
 * the search text, the chosen view and the pins, and its helpers report back to it through
 * callbacks. A search that isn't blank takes precedence over the view, which is kept and comes
 * back once the text is cleared. Opening a page calls `onNavigate`, so the owner of the map
 * decides how it closes.
 */
import { Search, X } from "lucide-react";
import { type KeyboardEvent, type Ref, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { usePathname } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { KeyCombo } from "../keyboard/key-combo.tsx";
import { formatKeyCombo } from "../keyboard/keys.ts";
import {
  type CatalogPage,
  currentCatalogPage,
  type PageArea,
  SEARCHABLE_PAGES,
} from "../navigation/catalog.ts";
import { readRecentPages, usePinnedPages } from "../navigation/recent-pages.ts";
import { findPages, MAP_AREAS, pageMapMatches, START_VIEW } from "./map-views.ts";
import { PageMapTile } from "./page-map-tile.tsx";

const MAX_PINS = 12;
/**
 * Counted after the pinned pages are taken out, so pinning one of four recent pages lets the fifth
 * move up.
 */
const MAX_RECENT = 4;

/**
 * A query wins over the view. The start view gets “Pinned” instead of its own label, because its
 * recent pages have a separate heading further down.
 */
function getHeading(query: string, view: PageArea): string {
  if (query) return `Pages matching “${query}”`;
  return view === START_VIEW ? "Pinned" : view.label;
}

interface PageMapPanelProps {
  ref: Ref<HTMLDivElement>;
  /** Called when the user opens a page, to close the map. */
  onNavigate: () => void;
}

export function PageMapPanel({ ref, onNavigate }: PageMapPanelProps) {
  const [searchText, setSearchText] = useState("");
  const [view, setView] = useState(START_VIEW);
  const [pinnedHrefs, togglePin] = usePinnedPages(MAX_PINS);
  // Passing the function itself makes React read the list once, on mount. Visits recorded later
  // don't reorder the links while the panel is up.
  const [recentHrefs] = useState(readRecentPages);
  // Nothing sets this back to null, so the footer gives up its key hint for good once a page has
  // been pointed at or focused.
  const [highlightedPage, setHighlightedPage] = useState<CatalogPage | null>(null);
  const list = useRef<HTMLDivElement>(null);

  // Trimming makes a search of spaces count as no search, so the view stays on screen.
  const query = searchText.trim();
  const pinnedPages = findPages(pinnedHrefs);
  const unpinnedRecentPages = findPages(recentHrefs.filter((href) => !pinnedHrefs.includes(href)));
  const isStartView = !query && view === START_VIEW;

  function findVisiblePages(): CatalogPage[] {
    // Filtering keeps the order of `SEARCHABLE_PAGES`, so the first tile, which Enter opens, is
    // the first match in that list rather than the closest one.
    if (query) return SEARCHABLE_PAGES.filter((page) => pageMapMatches(page, query));
    return isStartView ? pinnedPages : view.items;
  }
  const visiblePages = findVisiblePages();

  /** Shows an area and moves the focus into it. */
  function openArea(area: PageArea) {
    // React would otherwise render after this handler has returned, and the query below would find
    // the old tiles. An area card also disappears with the start view, which would leave the focus
    // nowhere.
    flushSync(() => {
      setSearchText("");
      setView(area);
    });
    // A tile's link comes before its pin button, so the first page gets the focus. In a start view
    // without pins it is the first recent link, or else the first area card.
    list.current?.querySelector<HTMLElement>("a, button")?.focus();
  }

  function onSearchKeyDown(event: KeyboardEvent) {
    // Only tiles sit in list items, so the recent links of the start view don't count.
    const firstTile = list.current?.querySelector<HTMLElement>("li a");
    // During composition with an input method, Enter and the arrow keys belong to the choice of
    // characters.
    if (!firstTile || event.nativeEvent.isComposing) return;
    if (event.key === "ArrowDown") firstTile.focus();
    else if (event.key === "Enter" && query) firstTile.click();
    else return;
    event.preventDefault();
  }

  return (
    <div ref={ref} className="flex h-full flex-col">
      <div className="flex h-14 shrink-0 items-center gap-3 border-rule border-b pr-3 pl-4.5">
        <SearchField value={searchText} onChange={setSearchText} onKeyDown={onSearchKeyDown} />
        <KeyCombo combo="esc" className="max-sm:hidden" />
        <Button variant="plain" size="icon-sm" aria-label="Close" onClick={onNavigate}>
          <X aria-hidden="true" />
        </Button>
      </div>
      <div className="flex min-h-0 flex-1">
        <ViewList
          selected={query ? null : view}
          tabStop={view}
          onOpen={openArea}
          pinnedCount={pinnedPages.length}
          onHover={(next) => query || setView(next)}
          onFocus={setView}
          onClick={(next) => {
            // The text has to go as well, or the results would still cover the chosen view. Unlike
            // `openArea`, this doesn't move the focus into the pages.
            setSearchText("");
            setView(next);
          }}
        />
        <div ref={list} className="min-w-0 flex-1 overflow-y-auto overscroll-contain p-3">
          <div className="flex items-baseline gap-3 px-2.5 pt-1 pb-2">
            <h2 className="shrink-0 font-semibold text-subhead">{getHeading(query, view)}</h2>
            {!query && <p className="truncate text-ink-3 text-label">{view.summary}</p>}
          </div>
          {visiblePages.length > 0 ? (
            <PageTiles
              pages={visiblePages}
              pinnedHrefs={pinnedHrefs}
              togglePin={togglePin}
              onFocus={setHighlightedPage}
              onNavigate={onNavigate}
            />
          ) : (
            <p className="px-2.5 py-2 text-copy text-ink-2">
              {query
                ? `No page matches “${query}”.`
                : "Pin pages with the bookmark on any row to keep them here."}
            </p>
          )}
          {isStartView && (
            <>
              <RecentPages
                pages={unpinnedRecentPages.slice(0, MAX_RECENT)}
                onHover={setHighlightedPage}
                onNavigate={onNavigate}
              />
              <AreaCards onSelect={openArea} />
            </>
          )}
        </div>
      </div>
      <footer
        aria-live="polite"
        className="flex h-10 shrink-0 items-center gap-2 border-rule border-t px-4.5 text-ink-3 text-label"
      >
        {highlightedPage ? (
          <>
            <highlightedPage.icon aria-hidden="true" className="size-3.5 shrink-0" />
            <span className="shrink-0 font-medium text-ink">{highlightedPage.label}</span>
            <span className="truncate">{highlightedPage.description}</span>
          </>
        ) : (
          `${formatKeyCombo("mod+B")} opens this anywhere`
        )}
      </footer>
    </div>
  );
}

interface SearchFieldProps {
  value: string;
  onChange: (text: string) => void;
  onKeyDown: (event: KeyboardEvent) => void;
}

const SearchField = ({ value, onChange, onKeyDown }: SearchFieldProps) => (
  <>
    <Search aria-hidden="true" className="size-4 shrink-0 text-ink-3" />
    <label htmlFor="launcher-search" className="sr-only">
      Find a page
    </label>
    <input
      id="launcher-search"
      autoComplete="off"
      placeholder="Where do you want to go?"
      value={value}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={onKeyDown}
      className="h-full min-w-0 flex-1 bg-transparent text-lead outline-none placeholder:text-ink-3"
    />
  </>
);

interface PageTilesProps {
  pages: CatalogPage[];
  pinnedHrefs: string[];
  togglePin: (href: string) => void;
  onFocus: (page: CatalogPage) => void;
  onNavigate: () => void;
}

/**
 * When the path has no catalog page, `currentPage` is undefined, which equals no href, so no tile
 * is marked.
 */
function PageTiles({ pages, pinnedHrefs, togglePin, onFocus, onNavigate }: PageTilesProps) {
  const currentPage = currentCatalogPage(usePathname());
  return (
    <ul className="grid gap-1 md:grid-cols-2 lg:grid-cols-3">
      {pages.map((page) => (
        <PageMapTile
          key={page.href}
          page={page}
          active={page.href === currentPage?.href}
          pinned={pinnedHrefs.includes(page.href)}
          onPin={() => togglePin(page.href)}
          onFocus={() => onFocus(page)}
          onNavigate={onNavigate}
        />
      ))}
    </ul>
  );
}

interface ViewListProps {
  /** Null while the search results are shown instead of a view. */
  selected: PageArea | null;
  /** The only view that the Tab key stops at. Pressing Tab again moves to the view's pages. */
  tabStop: PageArea;
  pinnedCount: number;
  /**
   * The panel ignores this during a search, so crossing the areas with the pointer doesn't change
   * the view behind the results.
   */
  onHover: (view: PageArea) => void;
  onFocus: (view: PageArea) => void;
  onClick: (view: PageArea) => void;
  /**
   * For Enter and ArrowRight, which move the focus on into the pages. Space still arrives as a
   * click.
   */
  onOpen: (view: PageArea) => void;
}

/**
 * Keys that are missing here give undefined, which `moveFocus` takes as a sign to leave the event
 * alone.
 */
const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

function ViewList({ selected, tabStop, pinnedCount, onHover, onFocus, onClick, onOpen }: ViewListProps) {
  function moveFocus(event: KeyboardEvent<HTMLElement>) {
    const offset = STEPS[event.key];
    if (!offset) return;
    event.preventDefault();
    const entries = [...event.currentTarget.children] as HTMLElement[];
    // With 8 entries, ArrowUp on the first gives (0 - 1) % 8 = -1, which `at` reads as the last
    // one. ArrowDown on the last gives 8 % 8 = 0, the first.
    const index = entries.indexOf(event.target as HTMLElement);
    // Focusing an entry also selects it.
    entries.at((index + offset) % entries.length)?.focus();
  }

  return (
    <nav
      aria-label="Areas"
      onKeyDown={moveFocus}
      className="grid w-56 shrink-0 content-start gap-px overflow-y-auto border-rule border-r p-2 max-sm:hidden"
    >
      {[START_VIEW, ...MAP_AREAS].map((view) => (
        <button
          key={view.label}
          type="button"
          aria-pressed={view === selected}
          tabIndex={view === tabStop ? 0 : -1}
          onKeyDown={(event) => {
            // The button would answer Enter with a click, which leaves the focus here; preventing
            // the default avoids that. The event still bubbles to `moveFocus`, which ignores both
            // keys.
            if (event.key !== "Enter" && event.key !== "ArrowRight") return;
            event.preventDefault();
            onOpen(view);
          }}
          onPointerMove={() => onHover(view)}
          onFocus={() => onFocus(view)}
          onClick={() => onClick(view)}
          className="flex h-8.5 items-center gap-2.5 rounded-ctl px-2.5 text-control text-ink-2 transition-colors hover:text-ink aria-pressed:bg-hover aria-pressed:font-medium aria-pressed:text-ink"
        >
          <view.icon aria-hidden="true" strokeWidth={1.75} className="size-4 shrink-0" />
          <span className="truncate">{view.label}</span>
          <span className="ml-auto text-ink-3 text-label">
            {view === START_VIEW ? pinnedCount : view.items.length}
          </span>
        </button>
      ))}
    </nav>
  );
}

interface RecentPagesProps {
  pages: CatalogPage[];
  onHover: (page: CatalogPage) => void;
  onNavigate: () => void;
}

const Heading = ({ children }: { children: string }) => (
  <h3 className="px-2.5 pt-5 pb-2 font-medium text-ink-3 text-label">{children}</h3>
);

/**
 * Renders `false`, and so nothing, when there are no pages, which keeps the heading from standing
 * alone.
 */
const RecentPages = ({ pages, onHover, onNavigate }: RecentPagesProps) =>
  pages.length > 0 && (
    <>
      <Heading>Recent</Heading>
      <div className="flex flex-wrap gap-2 px-2.5">
        {pages.map((page) => (
          <Link
            key={page.href}
            href={page.href}
            onClick={onNavigate}
            onPointerEnter={() => onHover(page)}
            className="flex h-8 items-center gap-2 rounded-ctl bg-control px-3 text-control shadow-control transition-colors hover:bg-control-hover"
          >
            <page.icon aria-hidden="true" strokeWidth={1.75} className="size-3.5 text-ink-3" />
            {page.label}
          </Link>
        ))}
      </div>
    </>
  );

/**
 * Offers the areas a second time, in the start view. On small screens the area list at the side is
 * hidden, which makes these cards the way to an area there.
 */
const AreaCards = ({ onSelect }: { onSelect: (area: PageArea) => void }) => (
  <>
    <Heading>Browse by area</Heading>
    <div className="grid gap-2 px-2.5 md:grid-cols-2 lg:grid-cols-3">
      {MAP_AREAS.map((area) => (
        <button
          key={area.label}
          type="button"
          onClick={() => onSelect(area)}
          className="flex items-center gap-3 rounded-card p-3 text-left inset-ring inset-ring-line transition-colors hover:bg-hover"
        >
          <area.icon aria-hidden="true" strokeWidth={1.75} className="size-4.5 shrink-0 text-ink-2" />
          <span className="grid min-w-0">
            <span className="truncate font-medium text-control">{area.label}</span>
            <span className="truncate text-ink-3 text-label">
              {area.items.length} pages ·{" "}
              {area.items
                .slice(0, 2)
                .map(({ label }) => label)
                .join(", ")}
            </span>
          </span>
        </button>
      ))}
    </div>
  </>
);
