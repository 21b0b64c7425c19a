import type { ReactNode } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { PageHeader } from "#ui/page/page-header.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { SettingsNav } from "./frame/settings-nav.tsx";
import { useScrollToTargets } from "./frame/targets-section.ts";
import { settingsPageFor } from "./settings-pages.ts";

/** The title, description and width default to those in the page's `SETTINGS_PAGES` entry. */
interface SettingsFrameProps {
  title?: ReactNode;
  description?: ReactNode;
  actions?: ReactNode;
  wide?: boolean;
  /** Shows all sections on one sheet instead of on separate cards. Narrow pages always do. */
  sheet?: boolean;
  children?: ReactNode;
}

/** The frame of every settings page. */
export function SettingsFrame({ title, description, actions, wide, sheet, children }: SettingsFrameProps) {
  const page = settingsPageFor(usePathname());
  const isWide = wide ?? page?.wide ?? false;
  useScrollToTargets();
  return (
    <div
      className={mergeClasses(
        "grid grid-cols-[minmax(0,var(--settings-width))] gap-x-5 @max-3xl/main:[--settings-nav:164px] @5xl/main:gap-x-10",
        "roomy:grid-cols-[var(--settings-nav,220px)_minmax(0,var(--settings-width))] roomy:grid-rows-[auto_1fr]",
        // If the page is too narrow for the navigation, a list and its details, hide the navigation while details are
        // open.
        "group/settings @max-4xl/main:has-data-split-panel:gap-x-0 @max-4xl/main:has-data-split-panel:[--settings-nav:0px]",
        isWide ? "[--settings-width:1120px]" : "[--settings-width:760px]",
      )}
    >
      <PageHeader
        variant="settings"
        title={title ?? page?.title ?? "Settings"}
        description={description ?? page?.description}
        actions={actions}
        className="roomy:col-start-2"
      />
      <SettingsNav className="roomy:col-start-1 roomy:row-span-2 roomy:row-start-1 roomy:@max-4xl/main:group-has-data-split-panel/settings:hidden" />
      {(sheet ?? !isWide) ? (
        <Surface as="div" padding="lg" data-settings-sheet="" className="grid grid-cols-1 gap-7 self-start">
          {children}
        </Surface>
      ) : (
        <div className="grid grid-cols-1 content-start gap-4 roomy:col-start-2">{children}</div>
      )}
    </div>
  );
}
