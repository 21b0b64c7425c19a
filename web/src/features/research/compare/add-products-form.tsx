/*
 * Turns pasted text into ASINs and adds them to the shared compare basket. The basket decides
 * about each ASIN, and the form counts how many it accepted. Problems are reported in the form's
 * own message or in a toast, depending on whether the form will still be on screen afterwards.
 */
import { type FormEvent, useId, useState } from "react";
import { toast } from "sonner";
import { COMPARE_BASKET_LIMIT, compareBasket, useCompareBasket } from "#frame/compare/compare-basket.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { extractAsins } from "./comparison.ts";

export function AddProductsForm() {
  const id = useId();
  // This is the size at the last render, so inside addProducts it is still the size before the new
  // products. That is why the check below adds addedCount to it.
  const basketSize = useCompareBasket().length;
  const [text, setText] = useState("");
  const [message, setMessage] = useState<string>();

  function addProducts(event: FormEvent): void {
    event.preventDefault();
    if (!text.trim()) return;
    const asins = extractAsins(text);
    // Leaves the text in the field, so the user can correct it. The void operator makes the return
    // value undefined, as the function's type demands.
    if (asins.length === 0) return void setMessage("No ASINs found: an ASIN is 10 letters and digits.");
    // The filter callback has a side effect: it adds each ASIN, and a truthy result counts as
    // added. It must therefore run exactly once per ASIN.
    const addedCount = asins.filter((asin) => compareBasket.add(asin)).length;
    const rejectedCount = asins.length - addedCount;
    setText("");
    if (rejectedCount === 0) return;
    // With an empty basket, a limit of 6 and ten pasted ASINs, this reads “6 added; 4 not added”,
    // and 0 + 6 >= 2 selects the toast.
    const warning = `${addedCount} added; ${rejectedCount} not added (already there, or compare is full at ${COMPARE_BASKET_LIMIT}).`;
    // With two or more products, a table replaces this form, so a message in the form would disappear.
    if (basketSize + addedCount >= 2) toast.warning(warning);
    else setMessage(warning);
  }

  return (
    <Panel title="Add products" description="Paste ASINs to add them to the comparison.">
      <form aria-label="Add products to compare" onSubmit={addProducts}>
        <FormField
          label="ASINs to compare"
          htmlFor={id}
          error={message}
          hint="Separated by spaces, commas or new lines. A product without a saved analysis is analysed with your Amazon seller account once it is added."
        >
          <div className="flex max-w-2xl items-center gap-2">
            <Input
              id={id}
              autoComplete="off"
              spellCheck={false}
              placeholder="Paste up to 6, e.g. B0SB000001 B0SB000003"
              value={text}
              onChange={({ target }) => {
                // Editing clears the message, since it described the previous submission.
                setText(target.value);
                setMessage(undefined);
              }}
            />
            <Button type="submit" variant="primary" disabled={!text.trim()}>
              Add
            </Button>
          </div>
        </FormField>
      </form>
    </Panel>
  );
}
