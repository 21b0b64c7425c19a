import type { ReactNode } from "react";
import { useController } from "react-hook-form";
import { SettingsSection } from "#features/settings/settings-section.tsx";
import { Input } from "#ui/controls/input.tsx";
import { NativeSelect, Options } from "#ui/controls/native-select.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { Switch } from "#ui/controls/switch.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { FieldNote } from "#ui/form/form-field.tsx";
import { useField } from "#ui/form/use-field.ts";
import { Tooltip, TooltipContent, TooltipTrigger } from "#ui/overlay/tooltip.tsx";
import type { CriteriaField, FieldGroup } from "./field-groups.ts";
import type { CriteriaForm } from "./use-sourcing-settings-form.ts";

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

interface TermProps {
  label: string;
  tip: string;
  /** The ID of the control that the text labels. Without an ID, the text is a heading. */
  forId?: string;
}

/** A label or heading that shows help on hover and focus. */
export function TermWithHelp({ label, tip, forId }: TermProps) {
  const Term = forId ? "label" : "h3";
  return (
    <div className="relative w-fit font-medium text-ink-2 text-label">
      <Term
        htmlFor={forId}
        className="underline decoration-current/45 decoration-dotted decoration-1 underline-offset-3"
      >
        {label}
      </Term>
      <FieldHelp label={label} tip={tip} forId={forId} />
    </div>
  );
}

/** An invisible button on top of the label, which opens the tooltip. */
const FieldHelp = ({ label, tip, forId }: TermProps) => (
  <Tooltip>
    <TooltipTrigger
      type="button"
      aria-label={`About ${label}`}
      onClick={() => forId && document.getElementById(forId)?.focus()}
      className="absolute inset-0 cursor-help rounded-[2px] outline-focus focus-visible:outline-2 focus-visible:outline-offset-2"
    />
    <TooltipContent className="max-w-64 text-left leading-snug">{tip}</TooltipContent>
  </Tooltip>
);

const idOf = ({ name }: CriteriaField) => `set-${name}`;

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
    <TermWithHelp label={field.label} tip={field.tip} forId={idOf(field)} />
    {children}
    <FieldNote id={`${idOf(field)}-error`} error={error} />
  </div>
);

interface SettingProps<Field> {
  form: CriteriaForm;
  field: Field;
}

function NumberSetting({ form, field }: SettingProps<Extract<CriteriaField, { kind: "number" }>>) {
  const { value, onChange, frame, control } = useField({
    form,
    name: field.name,
    label: field.label,
    id: idOf(field),
  });
  return (
    <SettingsField field={field} error={frame.error}>
      <Input
        {...control}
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
  const { value, onChange } = useController({ control: form.control, name: field.name }).field;
  const id = idOf(field);
  return (
    <SettingsField field={field}>
      {field.kind === "choice" && (
        <NativeSelect id={id} value={String(value)} onChange={onChange}>
          <Options of={field.options} />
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
