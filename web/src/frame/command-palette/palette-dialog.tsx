/*
 * Shows the palette dialog: a search field above entries for pages, commands, product searches and
 * the assistant. PaletteDialog owns the query and the last choice, while PaletteEntries works out
 * the list for the trimmed query, which is why the menu's own filter is off. Choosing an entry
 * stores it and closes the dialog; a link navigates at once, but a command waits until the closing
 * dialog hands back the focus. An empty query gives recent pages, the page groups and the
 * commands, and any other query gives matches.
 */
import { useRef, useState } from "react";
import { PRODUCT_SEARCH_LIMIT } from "#core/api/limits.ts";
import { useAppRouter } from "#core/page/router-hooks.ts";
import { isAsin } from "#shared/format.ts";
import { useAssistant } from "../assistant/assistant-state.tsx";
import { focusPageOnClose } from "../keyboard/focus-page.ts";
import { GO_TO_KEY_OF } from "../keyboard/go-to-keys.ts";
import { useLayoutSwitchGuard } from "../layout-switch-guard.tsx";
import { type CatalogPage, PAGE_GROUPS, pageGroupLabel, SEARCHABLE_PAGES } from "../navigation/catalog.ts";
import { getProductPageLink } from "../navigation/page-links.ts";
import { readRecentPages } from "../navigation/recent-pages.ts";
import { findPages } from "../page-map/map-views.ts";
import {
  CommandDialog,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  CommandMenu,
  CommandShortcut,
} from "./command-menu.tsx";
import {
  ASSISTANT_ICON,
  type PaletteCommand,
  PRODUCT_ICON,
  useColorSchemeCommands,
  usePaletteCommands,
} from "./commands.ts";
import { looksLikeQuestion, pageMatchScore, rankPages, shouldOfferProductSearch } from "./matching.ts";

interface PaletteDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** The action of the chosen entry. */
type Choice = { goTo: string } | { run: () => void };

export function PaletteDialog({ open, onOpenChange }: PaletteDialogProps) {
  const [query, setQuery] = useState("");
  // A ref, because runChoice reads it while the dialog closes, and setting it needn't render
  // anything. It stays null when the user leaves without choosing.
  const lastChoice = useRef<Choice>(null);
  const router = useAppRouter();
  // The guard's own dialog is rendered next to the palette, not inside it, because a layout
  // request starts after the palette has closed.
  const layoutGuard = useLayoutSwitchGuard();

  function close() {
    setQuery("");
    onOpenChange(false);
  }

  function choose(choice: Choice) {
    // Stored before close(), because closing is what leads to runChoice.
    lastChoice.current = choice;
    close();
    if ("goTo" in choice) router.push(choice.goTo);
  }

  /** Run commands after the focus has returned, because they may move it elsewhere. */
  function runChoice(event: Event) {
    const choice = lastChoice.current;
    // Taken out of the ref, so that a later close without a choice can't run the same command
    // again.
    lastChoice.current = null;
    if (!choice) return;
    if ("goTo" in choice) focusPageOnClose(event);
    else setTimeout(choice.run);
  }

  return (
    <>
      <CommandDialog
        title="Search"
        description="Every page of Zanquill; type to filter, or enter an ASIN, UPC or keyword to look up a product"
        open={open}
        onOpenChange={(next) => next || close()}
        onCloseAutoFocus={runChoice}
        className="sm:max-w-4xl"
      >
        <CommandMenu label="Search pages or products" shouldFilter={false} loop>
          <CommandInput
            value={query}
            maxLength={PRODUCT_SEARCH_LIMIT}
            onValueChange={setQuery}
            placeholder="Jump to a page, or type an ASIN, UPC or keyword"
          />
          <CommandList className="max-h-[min(70vh,40rem)]">
            <CommandEmpty>No matching page. Type three or more characters to search products.</CommandEmpty>
            <PaletteEntries query={query.trim()} choose={choose} requestLayout={layoutGuard.request} />
          </CommandList>
        </CommandMenu>
      </CommandDialog>
      {layoutGuard.dialog}
    </>
  );
}

interface PaletteEntriesProps {
  query: string;
  choose: (choice: Choice) => void;
  requestLayout: ReturnType<typeof useLayoutSwitchGuard>["request"];
}

function PaletteEntries({ query, choose, requestLayout }: PaletteEntriesProps) {
  // Read once when this component mounts, so the recent list doesn't shift while the user types.
  const [recentHrefs] = useState(readRecentPages);
  const commands = usePaletteCommands(requestLayout);
  const schemeCommands = useColorSchemeCommands();
  const renderPage = (page: CatalogPage, { isRecent = false, showsGroup = true } = {}) => (
    <PageRow
      key={page.href}
      // Two entries can't have the same value, and a recent page is also listed in its group.
      value={`${isRecent ? "recent" : "page"} ${page.href}`}
      page={page}
      group={showsGroup ? pageGroupLabel.get(page.href) : undefined}
      onSelect={() => choose({ goTo: page.href })}
    />
  );
  // A PaletteCommand has a run function and no goTo, so it can be passed as a Choice directly.
  const renderCommand = (command: PaletteCommand) => (
    <CommandRow key={command.value} command={command} onSelect={() => choose(command)} />
  );

  // This return has to stay below the hooks, since React needs the same hooks on each render. The
  // query arrives trimmed, so spaces alone also show this list.
  if (!query) {
    const recentPages = findPages(recentHrefs);
    return (
      <>
        {recentPages.length > 0 && (
          <CommandGroup heading="Recent">
            {recentPages.map((page) => renderPage(page, { isRecent: true }))}
          </CommandGroup>
        )}
        {PAGE_GROUPS.map(({ label, items }) => (
          <CommandGroup key={label} heading={label}>
            {items.map((page) => renderPage(page, { showsGroup: false }))}
          </CommandGroup>
        ))}
        <CommandGroup heading="Commands">{commands.map(renderCommand)}</CommandGroup>
      </>
    );
  }

  // Pages come back sorted by score, but the commands below are just filtered and keep their
  // order. "dark" finds the theme command through its keywords, for example.
  const pages = rankPages(SEARCHABLE_PAGES, query);
  // Commands match like pages, but have no path and no description.
  const matchingCommands = [...commands, ...schemeCommands].filter(
    ({ value, label, keywords }) =>
      pageMatchScore({ href: value, label, description: "", keywords }, query) > 0,
  );
  return (
    <>
      {pages.length > 0 && (
        <CommandGroup heading="Pages">{pages.map((page) => renderPage(page))}</CommandGroup>
      )}
      {matchingCommands.length > 0 && (
        <CommandGroup heading="Commands">{matchingCommands.map(renderCommand)}</CommandGroup>
      )}
      {shouldOfferProductSearch(query, pages.length) && <ProductRows query={query} choose={choose} />}
      {looksLikeQuestion(query) && <AssistantRow question={query} choose={choose} />}
    </>
  );
}

interface PageRowProps {
  value: string;
  page: CatalogPage;
  group: string | undefined;
  onSelect: () => void;
}

function PageRow({ value, page, group, onSelect }: PageRowProps) {
  // Undefined for pages without a go-to key. The narrow column is rendered anyway, so the text
  // beside it lines up across rows.
  const key = GO_TO_KEY_OF.get(page.href);
  return (
    <CommandItem value={value} onSelect={onSelect}>
      <span className="w-44 shrink-0 truncate font-medium">{page.label}</span>
      <span className="min-w-0 flex-1 truncate text-ink-3">{page.description}</span>
      {group && <span className="shrink-0 text-ink-3 text-label">{group}</span>}
      <span className="flex w-8 shrink-0">{key && <CommandShortcut>g {key}</CommandShortcut>}</span>
    </CommandItem>
  );
}

interface CommandRowProps {
  command: PaletteCommand;
  onSelect: () => void;
}

/**
 * The prefix in the value keeps a command apart from the page, product and assistant entries in
 * the same list.
 */
const CommandRow = ({ command: { value, label, icon: Icon, shortcut }, onSelect }: CommandRowProps) => (
  <CommandItem value={`command ${value}`} onSelect={onSelect}>
    <Icon aria-hidden="true" />
    <span className="truncate">{label}</span>
    {shortcut && <CommandShortcut>{shortcut}</CommandShortcut>}
  </CommandItem>
);

function ProductRows({ query, choose }: Pick<PaletteEntriesProps, "query" | "choose">) {
  // isAsin also accepts lower case, so the link and its label use the upper-case form:
  // "b0abc12345" opens B0ABC12345. The search entry keeps the text as typed and encodes it for the
  // URL, turning "a&b" into "a%26b".
  const asin = query.toUpperCase();
  return (
    <CommandGroup heading="Products">
      {isAsin(query) && (
        <CommandItem value={`open-asin ${query}`} onSelect={() => choose({ goTo: getProductPageLink(asin) })}>
          <PRODUCT_ICON aria-hidden="true" />
          <span>Open ASIN {asin}</span>
        </CommandItem>
      )}
      <CommandItem
        value={`search-products ${query}`}
        onSelect={() => choose({ goTo: `/research?q=${encodeURIComponent(query)}` })}
      >
        <PRODUCT_ICON aria-hidden="true" />
        <span className="truncate">Search products for “{query}”</span>
      </CommandItem>
    </CommandGroup>
  );
}

function AssistantRow({ question, choose }: { question: string } & Pick<PaletteEntriesProps, "choose">) {
  const { setSheetOpen, send } = useAssistant();
  // Runs by way of runChoice after the palette has closed, so that the returning focus doesn't
  // take over from the panel that this opens.
  const ask = () => {
    setSheetOpen(true);
    send(question);
  };
  return (
    <CommandGroup heading="Assistant">
      <CommandItem value={`ask-assistant ${question}`} onSelect={() => choose({ run: ask })}>
        <ASSISTANT_ICON aria-hidden="true" />
        <span className="truncate">Ask the assistant “{question}”</span>
      </CommandItem>
    </CommandGroup>
  );
}
