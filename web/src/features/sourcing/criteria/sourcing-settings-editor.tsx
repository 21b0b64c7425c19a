/*
 * Builds the settings form for one part of the record. `useSourcingSettingsForm` creates a single
 * form handle from the stored settings, and the field groups, the template picker and the save bar
 * all work on that handle. The dirty state also goes up through `onDirtyChange`, so that the scope
 * bar can ask before a switch. For read-only users the fields are disabled, and a note replaces
 * the save bar.
 */
import { useEffect } from "react";
import type { SettingsScope, StoredSourcingSettings } from "#core/api/records/sourcing.ts";
import { SettingsSection } from "#features/settings/settings-section.tsx";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { Form } from "#ui/form/form.tsx";
import { SheetsColumnsField, SheetsFormulaColumnsField } from "../sheets/sheets-columns.tsx";
import { SheetsTargetsList } from "../sheets/sheets-targets-list.tsx";
import { ADVANCED, COSTS, EUROPE, IP_RISK, TARGETS } from "./field-groups.ts";
import { SaveBar } from "./save-bar.tsx";
import { SettingsGroup } from "./settings-fields.tsx";
import { TemplatePicker } from "./template-picker.tsx";
import { type CriteriaForm, useSourcingSettingsForm } from "./use-sourcing-settings-form.ts";

/**
 * `SettingsPart` is derived from these keys, so a new part starts here. The editor also needs a
 * branch for it, because it treats anything but `targets` as the Sheets export.
 */
const FORM_PROPS = {
  targets: { id: "sourcing", "aria-label": "Targets and costs" },
  sheets: { id: "sheets", "aria-label": "Google Sheets export" },
};

export type SettingsPart = keyof typeof FORM_PROPS;

interface SourcingSettingsEditorProps {
  settings: StoredSourcingSettings;
  scope: SettingsScope;
  /** Which fields to show. Both parts validate and save the whole record. */
  part: SettingsPart;
  isSolo: boolean;
  isEuropean: boolean;
  readOnly: boolean;
  /**
   * Should keep its identity between renders, as a state setter does; otherwise the effect that
   * calls it runs after each render.
   */
  onDirtyChange: (isDirty: boolean) => void;
}

export function SourcingSettingsEditor({
  settings,
  scope,
  part,
  isSolo,
  isEuropean,
  readOnly,
  onDirtyChange,
}: SourcingSettingsEditorProps) {
  // The hook copies `settings` into state. The parent gives the editor a new `key` for each scope,
  // so edits to one scope don't carry over to the other.
  const form = useSourcingSettingsForm(settings, scope, isSolo);
  // This also runs on mount, so a fresh editor clears the dirty flag that the replaced one left in
  // the parent.
  useEffect(() => onDirtyChange(form.isDirty), [form.isDirty, onDirtyChange]);
  // A disabled `fieldset` disables the native form controls inside it, so the fields themselves
  // don't need to know about `readOnly`.
  return (
    <Form form={form} {...FORM_PROPS[part]} className="grid grid-cols-1 gap-7">
      <fieldset disabled={readOnly} className="grid min-w-0 grid-cols-1 gap-7">
        {part === "targets" ? (
          <TargetsAndCosts form={form} isEuropean={isEuropean} />
        ) : (
          <SheetsExportSettings form={form} />
        )}
      </fieldset>
      {readOnly ? (
        <p className="border-rule border-t pt-5 text-copy text-ink-2">
          Viewers can read these settings; an analyst, admin or owner can change them.
        </p>
      ) : (
        <SaveBar form={form} />
      )}
    </Form>
  );
}

/**
 * The European group is only shown for a European marketplace. Leaving it out hides its fields but
 * doesn't remove their values from the record that is saved.
 */
const TargetsAndCosts = ({ form, isEuropean }: { form: CriteriaForm; isEuropean: boolean }) => (
  <>
    <SettingsSection
      title="Start from a template"
      description="Typical targets and costs for how you source; Online Arbitrage is the default. Applying one fills the form below; review it, then save."
    >
      <TemplatePicker form={form} />
    </SettingsSection>
    {[TARGETS, COSTS, ...(isEuropean ? [EUROPE] : []), IP_RISK].map((group) => (
      <SettingsGroup key={group.id} form={form} group={group} />
    ))}
    <Disclosure
      id="advanced"
      tabIndex={-1}
      className="border-rule border-t pt-6 outline-none"
      summary={
        <>
          <span className="mr-1 font-semibold text-ink text-section">Advanced</span>{" "}
          <span className="text-ink-3 text-label">
            ROI basis, storage, advertising, returns, pricing periods, brands
          </span>
        </>
      }
    >
      <SettingsGroup form={form} group={ADVANCED} />
    </Disclosure>
  </>
);

/**
 * The columns and formula columns are form values and wait for a save. The list of sheets doesn't
 * get the form, so the save bar doesn't cover it.
 */
const SheetsExportSettings = ({ form }: { form: CriteriaForm }) => (
  <SettingsSection
    title="Google Sheets export"
    description="Your saved sheets, the columns sent to them, in order, and your own formula columns."
    bodyClassName="divide-y divide-rule *:py-5 *:first:pt-0 *:last:pb-0"
  >
    <SheetsTargetsList />
    <SheetsColumnsField form={form} />
    <SheetsFormulaColumnsField form={form} />
  </SettingsSection>
);
