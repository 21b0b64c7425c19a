/*
 * Shows the sheet that creates or edits a bundle. The form keeps the values as typed text, and
 * each render checks them with `validateBundleForm` against the inventory rows. That one result
 * supplies the footer's problem text, the warnings, the buildable count and the permission to
 * send. Sending converts the edited and the original values to the same input shape and hands both
 * to the save.
 */
import { memo, useId } from "react";
import { z } from "zod";
import type { Bundle, InventoryRow } from "#core/api/records/inventory.ts";
import { formatInteger, joinWithDots } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { GROUP_TITLE } from "#ui/display/text-styles.ts";
import { FieldRows } from "#ui/form/field-rows.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { NumberField, TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import type { InventoryMutations } from "../data/use-inventory.ts";
import { CONTAINS_ITSELF_ERROR, toBundleInput, toBundleValues, validateBundleForm } from "./bundle-rules.ts";

/**
 * Serves as the first row of a new bundle and as the row that "Add a part" inserts. The quantity
 * is text because the form holds what was typed.
 */
const NEW_PART = { seller_sku: "", quantity: "1" };
/**
 * Limits form rows, not distinct SKUs: the same SKU on two rows takes up two of the 50.
 */
const MAX_PARTS = 50;

/** This schema only checks the types. `validateBundleForm` checks the values, and the footer shows any problem. */
const schema = z.object({
  bundle_sku: z.string(),
  title: z.string(),
  parts: z.array(z.object({ seller_sku: z.string(), quantity: z.string() })),
});

interface BundleEditorProps {
  /** Undefined for a new bundle. */
  bundle?: Bundle;
  /**
   * The inventory supplies the SKU suggestions, the check for unknown parts and the stock behind
   * the buildable count.
   */
  rows: readonly InventoryRow[];
  /**
   * Its `pending` flag also blocks the submit button, so a second click can't send the same bundle
   * while a save is running.
   */
  save: InventoryMutations["saveBundle"];
  onClose: () => void;
}

export function BundleEditor({ bundle, rows, save, onClose }: BundleEditorProps) {
  // The submit button sits in the footer, outside the form element, so this id is what connects
  // the two.
  const id = useId();
  // The first id links the SKU fields to their suggestions, the second links the submit button to
  // the text that says why it is disabled.
  const [skuListId, problemId] = [`${id}-skus`, `${id}-problem`];
  const form = useForm({
    unsavedName: false,
    recordId: bundle?.id,
    schema,
    defaults: bundle ? toBundleValues(bundle) : { bundle_sku: "", title: "", parts: [NEW_PART] },
    // `problem` is declared further down, which works because this function runs later, when the
    // form is submitted. Calling it before that declaration has run would throw. The written
    // return type spares TypeScript from inferring `form` and `problem` from each other.
    canSend: (): boolean => problem === null,
    // A missing id means a new bundle. Both versions go through `toBundleInput`, so that "DUO "
    // and "DUO" don't count as different SKUs. The original goes along so the save can tell what
    // was changed here from what was changed elsewhere.
    send: (edited, original) =>
      save.runAsync({ id: bundle?.id, edited: toBundleInput(edited), original: toBundleInput(original) }),
    errorMessage: false,
    closeView: onClose,
  });
  // Runs on the current values at each render, so the messages follow the typing. With a single
  // part the text gives just the buildable number; from two parts on it also names the scarcest
  // one and its available stock.
  const { problem, containsItself, hasUnknownParts, partCount, scarcestPart } = validateBundleForm(
    form.watch(),
    rows,
  );

  // `open` is constant, so the sheet shows for as long as this component is rendered. `onClose`
  // has to make the caller stop rendering it.
  return (
    <Sheet open onOpenChange={onClose}>
      <SheetContent size="sm">
        <SheetHeader>
          <SheetTitle>{bundle ? "Edit bundle" : "New bundle"}</SheetTitle>
          <SheetDescription>
            A bundle SKU made of your own SKUs. Its cost is the sum of its parts, and you can build as many as
            your scarcest part allows. Part SKUs suggest your inventory as you type.
          </SheetDescription>
        </SheetHeader>
        <SkuSuggestions id={skuListId} rows={rows} />
        <Form id={id} form={form} className="grid gap-4 p-5 aura:p-6">
          <TextField
            form={form}
            name="bundle_sku"
            label="Bundle SKU"
            hint="The SKU you list the bundle under"
            list={skuListId}
          />
          <TextField form={form} name="title" label="Name" optional />
          <fieldset className="mt-2 grid gap-3">
            <legend className={`mb-3 ${GROUP_TITLE}`}>Parts</legend>
            <FieldRows
              form={form}
              name="parts"
              rowName="part"
              addLabel="Add a part"
              newRow={NEW_PART}
              minRows={1}
              maxRows={MAX_PARTS}
            >
              {(index) => (
                <div className="col-span-2 grid grid-cols-[1fr_5rem] gap-3">
                  <TextField
                    form={form}
                    name={`parts.${index}.seller_sku`}
                    label={`Part ${index + 1} SKU`}
                    list={skuListId}
                  />
                  <NumberField form={form} name={`parts.${index}.quantity`} label="Qty" inputMode="numeric" />
                </div>
              )}
            </FieldRows>
            {hasUnknownParts && (
              <p className="text-warning">
                A part isn't in your inventory yet: its cost and stock show as unknown until it is.
              </p>
            )}
            {containsItself && <p className="text-negative">{CONTAINS_ITSELF_ERROR}</p>}
            <p aria-live="polite" className="text-ink-2">
              {scarcestPart && (
                <>
                  You can build {formatInteger(scarcestPart.buildable)} now
                  {partCount > 1 &&
                    `: ${scarcestPart.seller_sku} is the scarcest part (${formatInteger(scarcestPart.available)} available)`}
                  .
                </>
              )}
            </p>
          </fieldset>
        </Form>
        <SheetFooter className="flex-nowrap items-center">
          <p id={problemId} className="mr-auto text-ink-3 text-label">
            {problem}
          </p>
          <Button variant="secondary" onClick={onClose}>
            Cancel
          </Button>
          <SubmitButton
            form={form}
            formId={id}
            aria-describedby={problemId}
            loading={save.pending}
            disabled={problem !== null || save.pending}
          >
            {bundle ? "Save bundle" : "Create bundle"}
          </SubmitButton>
        </SheetFooter>
      </SheetContent>
    </Sheet>
  );
}

/**
 * Memoized because the editor renders again as the user types, while this list has an option for
 * each inventory row. It is skipped as long as `id` and `rows` stay the same, so callers should
 * pass a stable array. Unknown stock is left out of an option's text, but a stock of 0 is shown.
 */
const SkuSuggestions = memo(({ id, rows }: { id: string; rows: readonly InventoryRow[] }) => (
  <datalist id={id}>
    {rows.map(({ seller_sku, title, available }) => (
      <option key={seller_sku} value={seller_sku}>
        {joinWithDots(title, available !== null && `${formatInteger(available)} available`)}
      </option>
    ))}
  </datalist>
));
