/*
 * Renders a group of criteria fields as a settings section and picks the control by each field's
 * `kind`. Number fields go through `useField`, which supplies an error to show under the input;
 * the other kinds bind to react-hook-form directly and show no error inline. Both end up in the
 * same layout, which ties label, help, control and error together through one ID made from the
 * field's name.
 */
import type { ReactNode } from "react";
import { useController } from "react-hook-form";
import { SettingsSection } from "#features/settings/settings-section.tsx";
import { Input } from "#ui/controls/input.tsx";
import { NativeSelect, SelectOptions } from "#ui/controls/native-select.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { Switch } from "#ui/controls/switch.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { FieldNote } from "#ui/form/form-field.tsx";
import { useField } from "#ui/form/use-field.ts";
import { Tooltip, TooltipContent, TooltipTrigger } from "#ui/overlay/tooltip.tsx";
import type { CriteriaField, FieldGroup } from "./field-groups.ts";
import type { CriteriaForm } from "./use-sourcing-settings-form.ts";

/**
 * The rest of the group, without its fields, goes to the section as heading props. Number fields
 * and other fields are separate components because they call different hooks, and a hook can't be
 * called conditionally.
 */
export const SettingsGroup = ({
  form,
  group: { fields, ...heading },
}: {
  form: CriteriaForm;
  group: FieldGroup;
}) => (
  <SettingsSection {...heading} bodyClassName="grid gap-x-5 gap-y-4 sm:grid-cols-2">
    {fields.map((field) =>
      field.kind === "number" ? (
        <NumberSetting key={field.name} form={form} field={field} />
      ) : (
        <OtherSetting key={field.name} form={form} field={field} />
      ),
    )}
  </SettingsSection>
);

interface TermWithHelpProps {
  label: string;
  tip: string;
  /** The ID of the control that the text labels. Without an ID, the text is a heading. */
  controlId?: string;
}

/** A label or heading that shows help on hover and focus. */
export function TermWithHelp({ label, tip, controlId }: TermWithHelpProps) {
  // Without a control, a label would have nothing to point at, so a heading takes its place and
  // `htmlFor` stays undefined.
  const TextElement = controlId ? "label" : "h3";
  return (
    <div className="relative w-fit font-medium text-ink-2 text-label">
      <TextElement
        htmlFor={controlId}
        className="underline decoration-current/45 decoration-dotted decoration-1 underline-offset-3"
      >
        {label}
      </TextElement>
      <FieldHelp label={label} tip={tip} controlId={controlId} />
    </div>
  );
}

/** An invisible button on top of the label, which opens the tooltip. */
const FieldHelp = ({ label, tip, controlId }: TermWithHelpProps) => (
  <Tooltip>
    <TooltipTrigger
      type="button"
      aria-label={`About ${label}`}
      onClick={() => controlId && document.getElementById(controlId)?.focus()}
      className="absolute inset-0 cursor-help rounded-[2px] outline-focus focus-visible:outline-2 focus-visible:outline-offset-2"
    />
    <TooltipContent className="max-w-64 text-left leading-snug">{tip}</TooltipContent>
  </Tooltip>
);

/**
 * A field named `x` gets the ID `set-x`, and its error note gets `set-x-error`. The help button
 * lies over the label and takes its clicks, then finds the control by this ID to focus it. A
 * control rendered with another ID would lose both its label and that focus.
 */
const getFieldId = ({ name }: CriteriaField) => `set-${name}`;

/**
 * The brands list spans the full width of the grid, and the other kinds take one column. `error`
 * stays undefined for fields that come from `OtherSetting`.
 */
const SettingsField = ({
  field,
  error,
  children,
}: {
  field: CriteriaField;
  error?: string;
  children: ReactNode;
}) => (
  <div className={`grid content-start gap-1.5 ${field.kind === "brands" ? "col-span-full" : ""}`}>
    <TermWithHelp label={field.label} tip={field.tip} controlId={getFieldId(field)} />
    {children}
    <FieldNote id={`${getFieldId(field)}-error`} error={error} />
  </div>
);

interface SettingProps<Field> {
  form: CriteriaForm;
  field: Field;
}

function NumberSetting({ form, field }: SettingProps<Extract<CriteriaField, { kind: "number" }>>) {
  const { value, onChange, fieldProps, controlProps } = useField({
    form,
    name: field.name,
    label: field.label,
    id: getFieldId(field),
  });
  // `controlProps` is spread first, so the props written after it win. `inputMode` only suggests a
  // keypad to the device and doesn't restrict what can be typed, so the value still needs
  // validation.
  return (
    <SettingsField field={field} error={fieldProps.error}>
      <Input
        {...controlProps}
        inputMode="decimal"
        autoComplete="off"
        placeholder={field.placeholder}
        value={value}
        onChange={onChange}
        className="tabular-nums"
      />
    </SettingsField>
  );
}

/** These controls have no room for an error, so the form shows their errors in a toast. */
function OtherSetting({ form, field }: SettingProps<Exclude<CriteriaField, { kind: "number" }>>) {
  // One controller serves all these kinds, so its value has a wide type and each control narrows
  // it: `String(value)` for text, and `value === true` for the switch, which shows anything else
  // as off. `onChange` accepts both a DOM event, from the select and the textarea, and a bare
  // boolean, from the switch.
  const { value, onChange } = useController({ control: form.control, name: field.name }).field;
  const id = getFieldId(field);
  // A fixed field gets no `onChange`, so it can't be edited here. It uses `output` because a label
  // can point at that element, unlike at a plain `span`.
  return (
    <SettingsField field={field}>
      {field.kind === "choice" && (
        <NativeSelect id={id} value={String(value)} onChange={onChange}>
          <SelectOptions options={field.options} />
        </NativeSelect>
      )}
      {field.kind === "switch" && (
        <div className="relative flex h-field items-center">
          <Switch id={id} checked={value === true} onCheckedChange={onChange} />
        </div>
      )}
      {field.kind === "brands" && (
        <Textarea id={id} rows={2} onPaste={pasteAsList} value={String(value)} onChange={onChange} />
      )}
      {field.kind === "fixed" && (
        <output id={id} className="flex h-field items-center text-copy text-ink">
          {value}
        </output>
      )}
    </SettingsField>
  );
}
