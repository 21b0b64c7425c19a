/*
 * Lists the settings templates and fills the criteria form with the one that the user applies.
 * Applying only sets form values and marks them as dirty; saving or discarding them is left to the
 * save bar of the same form. The `Current` mark follows the form's value, not the saved one, so it
 * can move before a save. The name of the applied template is kept here for the note under the
 * list, and is dropped when the form becomes clean.
 */
import { useState } from "react";
import { useWatch } from "react-hook-form";
import type { SettingsTemplates } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Skeleton } from "#ui/status/skeleton.tsx";
import { PartialDataNotice } from "#ui/status/states.tsx";
import { SETTINGS_TEMPLATE_IDS, SOURCING_SETTINGS_SCHEMA } from "../criteria-schema.ts";
import { sourcingSettingsToForm } from "../criteria-values.ts";
import { useSettingsTemplates } from "../use-settings-templates.ts";
import { SaveStateDot } from "./save-bar.tsx";
import type { CriteriaForm } from "./use-sourcing-settings-form.ts";

type SettingsTemplate = SettingsTemplates["templates"][number];

/**
 * `fields` comes with the templates and limits which settings a template may change, so the others
 * keep the values that the user gave them.
 */
function applyTemplateToForm(
  form: CriteriaForm,
  { id, settings }: SettingsTemplate,
  fields: readonly string[],
) {
  const values = sourcingSettingsToForm(settings);
  // `setValue` doesn't mark a field as dirty by default, and without that the save bar wouldn't
  // offer to save. Validation waits until the user has tried to submit, so applying a template
  // doesn't bring up errors early.
  const options = { shouldDirty: true, shouldValidate: form.formState.isSubmitted };
  // Walking the schema's keys means that a name in `fields` which the form doesn't have is
  // ignored.
  for (const name of SOURCING_SETTINGS_SCHEMA.keyof().options)
    if (name !== "settings_template" && fields.includes(name)) form.setValue(name, values[name], options);
  // Set separately, because the template's own ID is the value here, whatever `fields` contains.
  // If the ID isn't in the known list, the values above still apply and `settings_template` keeps
  // its value.
  if (SETTINGS_TEMPLATE_IDS.includes(id)) form.setValue("settings_template", id, options);
}

export function TemplatePicker({ form }: { form: CriteriaForm }) {
  const { data, isPending, refetch } = useSettingsTemplates();
  // Subscribes to this one field, so the list rerenders and the mark moves when
  // `applyTemplateToForm` sets it.
  const currentId = useWatch({ control: form.control, name: "settings_template" });
  const [appliedName, setAppliedName] = useState<string | null>(null);
  const [wasDirty, setWasDirty] = useState(form.isDirty);
  // Setting state during the render removes the note before the browser paints the clean form,
  // which an effect might not. The comparison ends the loop: after the update both values are
  // equal. Only the change to clean, by a save or a discard, clears the name.
  if (wasDirty !== form.isDirty) {
    setWasDirty(form.isDirty);
    if (!form.isDirty) setAppliedName(null);
  }
  // Both conditions count: applying a template whose values equal the saved ones leaves the form
  // clean, so the note doesn't claim unsaved changes.
  const unsavedTemplateName = form.isDirty && appliedName;

  if (isPending) {
    return (
      <div aria-busy="true" className="grid gap-1 pb-7">
        <span className="sr-only">Loading templates…</span>
        {SETTINGS_TEMPLATE_IDS.map((id) => (
          <Skeleton key={id} className="h-9.5" />
        ))}
      </div>
    );
  }
  // Loading is over at this point, so having no data means that it failed. The notice replaces
  // only the list, and the fields below stay usable.
  if (!data) return <PartialDataNotice onRetry={refetch}>Couldn't load the templates.</PartialDataNotice>;
  if (data.templates.length === 0) return null;

  return (
    <div className="grid grid-cols-1 gap-3">
      <ul
        aria-label="Settings templates"
        className="divide-y divide-rule overflow-hidden rounded-card border border-line"
      >
        {data.templates.map((template) => {
          const { id, name, description } = template;
          return (
            <li
              key={id}
              className={mergeClasses(
                "flex items-center gap-3 px-3 py-1.5 text-copy",
                id === currentId && "aura:bg-well",
              )}
            >
              <span className="flex min-w-40 shrink-0 items-center gap-2 font-medium text-ink">
                {name}
                {id === currentId && (
                  <StatusText tone="pass" className="text-label">
                    Current
                  </StatusText>
                )}
              </span>
              <span className="min-w-0 flex-1 text-ink-3 text-label">{description}</span>
              <Button
                type="button"
                size="sm"
                variant={id === currentId ? "ghost" : "quiet"}
                aria-label={`Apply ${name}`}
                onClick={() => {
                  applyTemplateToForm(form, template, data.fields);
                  setAppliedName(name);
                }}
              >
                Apply
              </Button>
            </li>
          );
        })}
      </ul>
      <p aria-live="polite" className={`text-label ${unsavedTemplateName ? "text-warning" : "text-ink-3"}`}>
        {unsavedTemplateName && <SaveStateDot unsaved />}
        {unsavedTemplateName
          ? `${unsavedTemplateName} applied to the form. Review the values below, then save changes. You haven't saved anything yet.`
          : "Applying a template only changes its targets and costs; your other settings stay as they are."}
      </p>
    </div>
  );
}
