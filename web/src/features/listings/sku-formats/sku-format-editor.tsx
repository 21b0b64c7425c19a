import { useId, useRef } from "react";
import { useWatch } from "react-hook-form";
import { z } from "zod";
import type { SkuTemplate, SkuTemplateFields } from "#core/api/records/listings.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { CheckboxField, SwitchField } from "#ui/form/choice-fields.tsx";
import { Form } from "#ui/form/form.tsx";
import { FormField, fieldA11yProps } from "#ui/form/form-field.tsx";
import { TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { listingsMutations, useListingsMutation } from "../data/mutations.ts";
import { useSkuExample } from "../data/use-sku-example.ts";
import { SKU_LENGTH } from "../offer-terms.ts";
import { BadgeRow, Code } from "../parts/badges.tsx";
import { ListingErrorAlert, Note } from "../parts/notices.tsx";
import { EDITOR } from "./editor-words.ts";
import { insertToken, PATTERN_LENGTH, SKU_TEMPLATE_TOKENS } from "./tokens.ts";

const schema = z.object({
  name: z.string().trim().min(1),
  pattern: z.string().trim().min(1),
  is_default: z.boolean(),
});

const DefaultField = byLayout(CheckboxField<SkuTemplateFields>, SwitchField<SkuTemplateFields>);

interface EditorProps {
  /** Null for a new format. */
  template: SkuTemplate | null;
  /** Whether the workspace has no formats yet. */
  isFirst: boolean;
  onDone: () => void;
}

export function SkuFormatEditor({ template, isFirst, onDone }: EditorProps) {
  const { judgesPattern } = EDITOR;
  const save = useListingsMutation(listingsMutations.saveTemplate, {
    fallback: "Couldn't save the format",
    says: ({ name }) => EDITOR.saved(name),
  });
  const defaults = {
    name: template?.name ?? "",
    pattern: template?.pattern ?? EDITOR.newPattern,
    is_default: template?.is_default ?? (isFirst && EDITOR.firstIsDefault),
  };
  const id = template?.id;
  const form = useForm({
    unsaved: false,
    record: id,
    schema,
    defaults,
    maySend: (): boolean => canSave,
    send: (edited, before) => save.runAsync({ id, edited, before }),
    fails: false,
    closes: onDone,
  });
  const [name, pattern] = useWatch({ control: form.control, name: ["name", "pattern"] });
  const { example, loading } = useSkuExample(
    pattern.trim()
      ? {
          pattern: pattern.trim(),
          condition: "new_new",
          fulfillment: "FBA",
          template_id: id,
        }
      : null,
  );
  const problem = example && !example.ok ? example.error || "This pattern can't be used." : null;
  const fieldError = judgesPattern ? problem : null;
  const canSave = !save.pending && name.trim() !== "" && pattern.trim() !== "" && !fieldError;

  const fieldId = useId();
  const field = useRef<HTMLInputElement>(null);
  const setPattern = (text: string) => form.setValue("pattern", text, { shouldDirty: true });
  function insert(token: string): void {
    const next = insertToken(
      pattern,
      token,
      field.current?.selectionStart ?? undefined,
      field.current?.selectionEnd ?? undefined,
    );
    setPattern(next.pattern);
    requestAnimationFrame(() => {
      field.current?.focus();
      field.current?.setSelectionRange(next.cursor, next.cursor);
    });
  }

  const title = EDITOR.title?.(template?.name);
  return (
    <Form
      form={form}
      aria-label={title ?? "SKU format"}
      className="grid gap-4 rounded-card p-panel inset-ring inset-ring-line"
    >
      {title && <h2 className="font-semibold text-ink text-section">{title}</h2>}
      <TextField form={form} name="name" label="Name" maxLength={80} autoFocus />
      <FormField label={EDITOR.pattern.label} htmlFor={fieldId} hint={EDITOR.pattern.hint} error={fieldError}>
        <Input
          ref={field}
          {...fieldA11yProps(fieldId, fieldError, EDITOR.pattern.hint)}
          autoComplete="off"
          spellCheck={false}
          maxLength={PATTERN_LENGTH}
          placeholder={EDITOR.pattern.placeholder}
          value={pattern}
          onChange={({ target }) => setPattern(target.value)}
          className="font-mono"
        />
      </FormField>
      <fieldset aria-label={EDITOR.tokens} className="-mt-1 flex flex-wrap gap-1.5">
        {SKU_TEMPLATE_TOKENS.map(({ token, help }) => (
          <Button
            key={token}
            type="button"
            size="xs"
            title={help}
            disabled={form.saving}
            onClick={() => insert(token)}
            className="relative"
          >
            <Code>{token}</Code>
            <span className="sr-only aura:hidden">: {help}</span>
          </Button>
        ))}
      </fieldset>
      <div aria-live="polite" className="grid gap-0.5 text-copy">
        <Note>{EDITOR.example}</Note>
        {example?.ok ? (
          <BadgeRow>
            <Code className="font-medium text-ink">{example.sku}</Code>
            {judgesPattern && (
              <Note>
                {example.length} of {SKU_LENGTH} characters
              </Note>
            )}
          </BadgeRow>
        ) : problem && !judgesPattern ? (
          <p className="text-negative">{problem}</p>
        ) : (
          <p className="text-ink-2">{(loading && EDITOR.working) || EDITOR.noExample}</p>
        )}
      </div>
      <DefaultField
        form={form}
        name="is_default"
        disabled={template?.is_default}
        label={
          <span>
            {EDITOR.asDefault}{" "}
            {template?.is_default && (
              <span className="font-normal text-ink-3">
                · stays the default until you make another format the default
              </span>
            )}
          </span>
        }
      />
      {!judgesPattern && <ListingErrorAlert error={save.error} />}
      <div className="flex gap-2 aura:flex-row-reverse">
        <Button type="submit" variant="primary" disabled={!canSave} loading={save.pending}>
          {template ? EDITOR.save : EDITOR.create}
        </Button>
        <Button type="button" variant="ghost" onClick={onDone}>
          Cancel
        </Button>
      </div>
    </Form>
  );
}
