/*
 * Renders the links to the settings pages that the user's role may see. Both layouts are in the
 * DOM, and the `roomy` classes decide which one is displayed. In the column, pages are split into
 * groups, and the page whose address matches the current path also lists its own sections as links
 * within the page.
 */
import { usePathname } from "#core/page/router-hooks.ts";
import { isOwnerOrAdmin } from "#core/session/roles.ts";
import { useOptionalAuth } from "#core/session/use-optional-auth.ts";
import { Link } from "#ui/controls/link.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { StickyColumn } from "#ui/page/sticky-column.tsx";
import { SubNav } from "#ui/page/sub-nav.tsx";
import { SETTINGS_GROUPS, type SettingsPageEntry, visibleSettingsPages } from "../settings-pages.ts";

/**
 * Both layouts can share this name, because CSS hides one of them at any width.
 */
const NAV_LABEL = "Settings sections";

/** A column beside the page, or a row above it if the window is narrow. */
export function SettingsNav({ className }: { className?: string }) {
  // The navigation also renders while there is no user record. The role is then undefined.
  const pages = visibleSettingsPages(isOwnerOrAdmin(useOptionalAuth()?.me?.role));
  return (
    <div className={className}>
      <SubNav label={NAV_LABEL} items={pages} className="mb-4 roomy:hidden" />
      <StickyColumn className="hidden roomy:block">
        <nav aria-label={NAV_LABEL} className="grid gap-4">
          {SETTINGS_GROUPS.map((group) => (
            <PageGroup key={group} name={group} pages={pages.filter((page) => page.group === group)} />
          ))}
        </nav>
      </StickyColumn>
    </div>
  );
}

/**
 * The current page is found by exact comparison, so a path below a page's `href` doesn't mark that
 * page as current.
 */
function PageGroup({ name, pages }: { name: string; pages: SettingsPageEntry[] }) {
  const path = usePathname();
  // A lone page needs no heading. The list then gets no label either, as there is no visible name
  // to match it.
  const hasHeading = pages.length > 1;
  return (
    <div>
      {hasHeading && (
        <p className="mb-1 px-2.5 font-semibold text-ink-3 text-meta sleek:uppercase sleek:tracking-[0.05em]">
          {name}
        </p>
      )}
      <ul aria-label={hasHeading ? name : undefined} className="grid gap-px">
        {pages.map(({ href, label, sections }) => (
          <li key={href}>
            <Link
              href={href}
              aria-current={href === path ? "page" : undefined}
              className={mergeClasses(
                "flex h-8 items-center rounded-ctl px-2.5 text-control text-ink-2 transition-colors aura:text-body",
                href === path
                  ? "bg-tab-on font-medium text-ink shadow-control"
                  : "hover:bg-hover hover:text-ink",
              )}
            >
              {label}
            </Link>
            {href === path && sections && <SectionLinks sections={sections} />}
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * `Required` takes `undefined` out of the optional `sections`, so the caller has to check for it
 * first, as `PageGroup` does. These are plain anchors that change only the hash, so the user stays
 * on the page.
 */
const SectionLinks = ({ sections }: Required<Pick<SettingsPageEntry, "sections">>) => (
  <ul aria-label="On this page" className="my-1.5 ml-2.5 border-line border-l pl-1">
    {sections.map(({ id, label }) => (
      <li key={id}>
        <a
          href={`#${id}`}
          className="flex h-7 items-center rounded-ctl px-2.5 text-control text-ink-2 transition-colors hover:bg-hover hover:text-ink"
        >
          {label}
        </a>
      </li>
    ))}
  </ul>
);
