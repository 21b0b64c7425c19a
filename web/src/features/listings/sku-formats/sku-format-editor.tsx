/*
 * Edits one SKU format or creates a new one, with a live example of the SKU that the pattern
 * gives. The watched name and pattern feed both the example request and the check that enables
 * saving. Depending on the layout, an invalid pattern either blocks the form with an error on the
 * field, or can be sent and is then judged by the service. Token buttons write into the same form
 * value as typing does. The parent closes the editor through `onDone`, after a save or when the
 * user cancels.
 */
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
import { MAX_SKU_LENGTH } from "../offer-terms.ts";
import { BadgeRow, Code } from "../parts/badges.tsx";
import { ListingErrorAlert, Note } from "../parts/notices.tsx";
import { EDITOR_TEXTS } from "./editor-texts.ts";
import { insertToken, MAX_PATTERN_LENGTH, SKU_TEMPLATE_TOKENS } from "./tokens.ts";

/**
 * Trimming comes before the length check, so a name made of spaces is rejected, and " Short " is
 * sent as "Short".
 */
const schema = z.object({
  name: z.string().trim().min(1),
  pattern: z.string().trim().min(1),
  is_default: z.boolean(),
});

/**
 * Both fields are tied to the form's value types here, so the layouts differ in the control but
 * share the same props below.
 */
const DefaultField = byLayout(CheckboxField<SkuTemplateFields>, SwitchField<SkuTemplateFields>);

interface EditorProps {
  /** Null for a new format. */
  template: SkuTemplate | null;
  /** Whether the workspace has no formats yet. */
  isFirst: boolean;
  onDone: () => void;
}

export function SkuFormatEditor({ template, isFirst, onDone }: EditorProps) {
  const { validatesPattern } = EDITOR_TEXTS;
  const save = useListingsMutation(listingsMutations.saveTemplate, {
    fallbackMessage: "Couldn't save the format",
    successMessage: ({ name }) => EDITOR_TEXTS.getSavedMessage(name),
  });
  // An existing format keeps its own values, including an `is_default` of false, because `??`
  // falls back only on null and undefined. A new format starts as the default if it is the
  // workspace's first and the layout asks for that.
  const defaults = {
    name: template?.name ?? "",
    pattern: template?.pattern ?? EDITOR_TEXTS.newPattern,
    is_default: template?.is_default ?? (isFirst && EDITOR_TEXTS.isFirstDefault),
  };
  // Undefined for a new format. The form, the save request and the example request all use it to
  // tell which format is meant.
  const id = template?.id;
  const form = useForm({
    unsavedName: false,
    recordId: id,
    schema,
    defaults,
    // Has to be a function, because `canSave` is declared further down and depends on values
    // watched through this form. Reading it directly here would throw a ReferenceError.
    canSend: (): boolean => canSave,
    send: (edited, original) => save.runAsync({ id, edited, original }),
    errorMessage: false,
    closeView: onDone,
  });
  const [name, pattern] = useWatch({ control: form.control, name: ["name", "pattern"] });
  // A blank pattern passes null instead of a request. The example assumes a new item fulfilled by
  // Amazon, so "A-{FC}-Z" is shown as "A-FBA-Z" whatever the user's offers look like.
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
  // Null while there is no result or if the pattern is valid. `||` rather than `??` makes an empty
  // error text fall back to the general sentence too.
  const patternError = example && !example.ok ? example.error || "This pattern can't be used." : null;
  // If the form rejects invalid patterns, the field shows the error. Otherwise, it's shown in place of the example.
  const fieldError = validatesPattern ? patternError : null;
  const exampleError = validatesPattern ? null : patternError;
  // Used for the submit button and for `canSend`. Where the service judges the pattern,
  // `fieldError` is always null, so an invalid pattern doesn't disable saving, and the service's
  // error appears above the buttons.
  const canSave = !save.pending && name.trim() !== "" && pattern.trim() !== "" && !fieldError;

  const fieldId = useId();
  const inputRef = useRef<HTMLInputElement>(null);
  // React Hook Form doesn't mark a field as changed when its value is set from code, unless
  // `shouldDirty` is given.
  const setPattern = (text: string) => form.setValue("pattern", text, { shouldDirty: true });
  // Takes the selection from the input itself, which keeps it after the focus has moved to a token
  // button. A missing selection is passed as undefined, not null, because only undefined triggers
  // the defaults of `insertToken`, which add the token at the end.
  function insertAtCursor(token: string): void {
    const inserted = insertToken(
      pattern,
      token,
      inputRef.current?.selectionStart ?? undefined,
      inputRef.current?.selectionEnd ?? undefined,
    );
    setPattern(inserted.pattern);
    // Waits for the next frame, so that React has put the new value into the input first.
    // Otherwise the cursor would be set in the old text, and the update could move it to the end.
    requestAnimationFrame(() => {
      inputRef.current?.focus();
      inputRef.current?.setSelectionRange(inserted.cursor, inserted.cursor);
    });
  }

  const title = EDITOR_TEXTS.getTitle?.(template?.name);
  return (
    <Form
      form={form}
      aria-label={title ?? "SKU format"}
      className="grid gap-4 rounded-card p-panel inset-ring inset-ring-line"
    >
      {title && <h2 className="font-semibold text-ink text-section">{title}</h2>}
      <TextField form={form} name="name" label="Name" maxLength={80} autoFocus />
      <FormField
        label={EDITOR_TEXTS.pattern.label}
        htmlFor={fieldId}
        hint={EDITOR_TEXTS.pattern.hint}
        error={fieldError}
      >
        <Input
          ref={inputRef}
          {...fieldA11yProps(fieldId, fieldError, EDITOR_TEXTS.pattern.hint)}
          autoComplete="off"
          spellCheck={false}
          maxLength={MAX_PATTERN_LENGTH}
          placeholder={EDITOR_TEXTS.pattern.placeholder}
          value={pattern}
          onChange={({ target }) => setPattern(target.value)}
          className="font-mono"
        />
      </FormField>
      <fieldset aria-label={EDITOR_TEXTS.tokensLabel} className="-mt-1 flex flex-wrap gap-1.5">
        {SKU_TEMPLATE_TOKENS.map(({ token, help }) => (
          <Button
            key={token}
            type="button"
            size="xs"
            title={help}
            disabled={form.saving}
            onClick={() => insertAtCursor(token)}
            className="relative"
          >
            <Code>{token}</Code>
            <span className="sr-only aura:hidden">: {help}</span>
          </Button>
        ))}
      </fieldset>
      <div aria-live="polite" className="grid gap-0.5 text-copy">
        <Note>{EDITOR_TEXTS.exampleLabel}</Note>
        {example?.ok && (
          <BadgeRow>
            <Code className="font-medium text-ink">{example.sku}</Code>
            {validatesPattern && (
              <Note>
                {example.length} of {MAX_SKU_LENGTH} characters
              </Note>
            )}
          </BadgeRow>
        )}
        {exampleError && <p className="text-negative">{exampleError}</p>}
        {!example?.ok && !exampleError && (
          <p className="text-ink-2">{(loading && EDITOR_TEXTS.loadingText) || EDITOR_TEXTS.noExampleText}</p>
        )}
      </div>
      <DefaultField
        form={form}
        name="is_default"
        disabled={template?.is_default}
        label={
          <span>
            {EDITOR_TEXTS.defaultLabel}{" "}
            {template?.is_default && (
              <span className="font-normal text-ink-3">
                · stays the default until you make another format the default
              </span>
            )}
          </span>
        }
      />
      {!validatesPattern && <ListingErrorAlert error={save.error} />}
      <div className="flex gap-2 aura:flex-row-reverse">
        <Button type="submit" variant="primary" disabled={!canSave} loading={save.pending}>
          {template ? EDITOR_TEXTS.saveLabel : EDITOR_TEXTS.createLabel}
        </Button>
        <Button type="button" variant="ghost" onClick={onDone}>
          Cancel
        </Button>
      </div>
    </Form>
  );
}
