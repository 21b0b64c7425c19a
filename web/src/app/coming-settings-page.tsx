/*
 * Lists the sections planned for the settings page at the current path, each with a notice instead
 * of content.
 */
import { usePathname } from "#core/session/router-hooks.ts";
import { SettingsFrame } from "#features/settings/settings-frame.tsx";
import { settingsPageFor } from "#features/settings/settings-pages.ts";
import { SettingsSection } from "#features/settings/settings-section.tsx";

/** Stands in for a settings page that isn't built yet. */
export function ComingSettingsPage() {
  // Undefined for an unknown path, which leads to the general notice below. An empty list would
  // show neither.
  const sections = settingsPageFor(usePathname())?.sections;
  return (
    <SettingsFrame sheet>
      {sections?.map(({ id, label }) => (
        <SettingsSection key={id} id={id} title={label} description="This section isn't there yet." />
      )) ?? <p className="text-copy text-ink-2">This page isn't there yet.</p>}
    </SettingsFrame>
  );
}
