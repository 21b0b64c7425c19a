/*
 * Connects the criteria form to the stored settings of one scope. Stored settings are converted to
 * form values for editing, and back to settings for sending. The hook keeps a base copy of the
 * settings, from which the form's defaults derive. A successful save replaces that base, and so do
 * settings changed elsewhere, but only while the form is clean and not saving.
 */
import type { QueryKey } from "@tanstack/react-query";
import { useMemo, useState } from "react";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import type {
  SettingsScope,
  SheetsFormulaColumn,
  SourcingSettings,
  StoredSourcingSettings,
} from "#core/api/records/sourcing.ts";
import { sendEdit } from "#ui/form/read-then-write.ts";
import { type FormHandle, useForm } from "#ui/form/use-form.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { SOURCING_SETTINGS_SCHEMA, type SourcingSettingsFormValues } from "../criteria-schema.ts";
import { sourcingSettingsFromForm, sourcingSettingsToForm } from "../criteria-values.ts";

export type CriteriaForm = FormHandle<SourcingSettingsFormValues>;

/**
 * Each scope has its own query key, so the two records don't overwrite each other in the cache.
 * The form component reads through these entries, and a save updates the same key.
 */
export const SETTINGS_QUERIES: Record<
  SettingsScope,
  { queryKey: QueryKey; queryFn(): Promise<StoredSourcingSettings> }
> = {
  personal: { queryKey: qk.settings, queryFn: () => endpoints.getSourcingSettings() },
  workspace: { queryKey: qk.settingsWorkspace, queryFn: () => endpoints.getWorkspaceSourcingSettings() },
};

/** Fetches the current settings, and adds the defaults of missing fields. */
async function fetchCompleteSettings(scope: SettingsScope) {
  // Converting to form values and back gives this record the same shape as `edited` and `original`
  // below, so a field that is merely missing doesn't look like a change.
  const settings = await SETTINGS_QUERIES[scope].queryFn();
  return sourcingSettingsFromForm(sourcingSettingsToForm(settings));
}

const SUCCESS_MESSAGES = {
  solo: "Settings saved. New analyses use them right away.",
  workspace: "Workspace defaults saved. Members without their own settings use them right away.",
  personal: "Your settings saved. Your new analyses use them right away; other members aren't affected.",
};

export function useSourcingSettingsForm(
  settings: StoredSourcingSettings,
  scope: SettingsScope,
  isSolo: boolean,
): CriteriaForm {
  const [baseSettings, setBaseSettings] = useState(settings);
  // The defaults are memoised on the base settings, so they don't get a new identity on each
  // render while the user types.
  const form = useForm({
    unsavedName: "your settings",
    recordId: scope,
    schema: SOURCING_SETTINGS_SCHEMA,
    defaults: useMemo(() => sourcingSettingsToForm(baseSettings), [baseSettings]),
    // Passes on what the user edited, what the edit started from, and a way to read the current
    // record. `save` then writes the merged record to the scope being edited.
    send(values, initialValues) {
      const edit = {
        edited: sourcingSettingsFromForm(values),
        original: sourcingSettingsFromForm(initialValues),
      };
      const fetchCurrent = () => fetchCompleteSettings(scope);
      const save = (merged: SourcingSettings) => endpoints.putSourcingSettings(merged, scope);
      // A formula column is identified by its header, so a column with a new header counts as a
      // different one.
      const getId = ({ header }: SheetsFormulaColumn) => header;
      return sendEdit("/settings/sourcing", edit, fetchCurrent, save, { getId });
    },
    updatesQuery: SETTINGS_QUERIES[scope].queryKey,
    toSavedValues: sourcingSettingsToForm,
    // Without `exact`, this would also refetch two other queries whose keys start with this one.
    invalidates: [
      ...affectedBy.criteria,
      ...(scope === "workspace" ? [{ queryKey: qk.settings, exact: true }] : []),
    ],
    successMessage: SUCCESS_MESSAGES[isSolo ? "solo" : scope],
    errorMessage: "Couldn't save the settings",
    // The service's answer becomes the new base, so later edits are compared with what was really
    // stored.
    onSuccess: (saved) => setBaseSettings(saved),
  });

  // Show settings that were changed elsewhere, unless the form has unsaved changes.
  const [previousSettings, setPreviousSettings] = useState(settings);
  // `previousSettings` is updated even if the base isn't, or this condition would stay true and
  // the render would loop. If a refetch brings a new object during an edit, it is noted here and
  // the user's edits stay.
  if (previousSettings !== settings) {
    setPreviousSettings(settings);
    if (!form.isDirty && !form.saving) setBaseSettings(settings);
  }

  useUnsavedChanges(form.isDirty, "Buying criteria");
  return form;
}
