/*
 * Wraps the sourcing settings form in the settings frame, once for the targets and once for the
 * Sheets export.
 */
import { SettingsFrame } from "#features/settings/settings-frame.tsx";
import { SourcingSettingsForm } from "./sourcing-settings-form.tsx";

export const TargetsSettingsPage = () => (
  <SettingsFrame>
    <SourcingSettingsForm part="targets" />
  </SettingsFrame>
);

export const SheetsSettingsPage = () => (
  <SettingsFrame>
    <SourcingSettingsForm part="sheets" />
  </SettingsFrame>
);
