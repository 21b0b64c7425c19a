/*
 * Turns the current path into a line with the page's icon, the area's label and the page's label.
 * The catalog supplies the area and the page through two separate lookups, and the rendering copes
 * with either one missing. If the area has several pages, the page's label becomes the button of a
 * menu with links to them; otherwise it is plain text.
 */
import { ChevronDown, ChevronRight } from "lucide-react";
import { usePathname } from "#core/page/router-hooks.ts";
import { Link } from "#ui/controls/link.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import { currentCatalogPage, currentPageArea } from "../navigation/catalog.ts";

/** Shows the current area and page, with a menu of the area's pages. */
export function Breadcrumb() {
  const path = usePathname();
  const area = currentPageArea(path);
  const page = currentCatalogPage(path);
  // A path without a catalog page, such as /nowhere, falls back to this name and shows no icon.
  const text = page?.label ?? "Zanquill";
  // The area's label is left out when it equals the text, so that the same words don't appear
  // twice, and CSS hides it below the xl breakpoint. An area with a single page gets no menu,
  // because there would be nowhere else to go. In the menu, child pages are indented, and the link
  // whose href equals the current page's is marked for assistive technology and styled through
  // that same mark.
  return (
    <nav aria-label="Breadcrumb" className="flex min-w-0 items-center gap-2 text-body">
      {page && <page.icon aria-hidden="true" strokeWidth={1.75} className="size-4.5 shrink-0 text-ink-3" />}
      {area && area.label !== text && (
        <span className="flex shrink-0 items-center gap-2 text-ink-2 max-xl:hidden">
          {area.label}
          <ChevronRight aria-hidden="true" className="size-4 text-ink-3" />
        </span>
      )}
      {area && area.items.length > 1 ? (
        <DropdownMenu>
          <DropdownMenuTrigger
            aria-label={`${text}: other ${area.label} pages`}
            className="-mx-1.5 flex min-w-0 items-center gap-1 rounded-ctl px-1.5 py-1 font-semibold transition-colors hover:bg-hover aria-expanded:bg-hover"
          >
            <span className="truncate">{text}</span>
            <ChevronDown aria-hidden="true" className="size-4 shrink-0 text-ink-3" />
          </DropdownMenuTrigger>
          <DropdownMenuContent className="w-64">
            <DropdownMenuLabel>{area.label}</DropdownMenuLabel>
            {area.items.map(({ href, label, icon: Icon, child }) => (
              <DropdownMenuItem key={href} asChild>
                <Link
                  href={href}
                  aria-current={href === page?.href ? "page" : undefined}
                  className={mergeClasses("aria-[current=page]:font-semibold", child && "pl-7")}
                >
                  <Icon aria-hidden="true" />
                  {label}
                </Link>
              </DropdownMenuItem>
            ))}
          </DropdownMenuContent>
        </DropdownMenu>
      ) : (
        <span className="truncate font-semibold">{text}</span>
      )}
    </nav>
  );
}
