/*
 * A form for blocking one or more orders typed or pasted as free text, with an optional note. The
 * same parser reads the text in two places: the schema turns it into the list of ids to send,
 * while the watched field drives the button's label and disabled state.
 */
import { Ban } from "lucide-react";
import { useWatch } from "react-hook-form";
import { z } from "zod";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { TextareaField, TextField } from "#ui/form/text-fields.tsx";
import { useForm } from "#ui/form/use-form.ts";
import type { ReviewActions } from "../page/use-review-actions.ts";
import { describeInvalidOrderIds, parseOrderIds } from "./order-ids.ts";

const schema = z.object({
  orderIds: z.string().transform((text, { issues }) => {
    // One invalid entry fails the whole field, so with two good ids and one bad one nothing is
    // sent. Empty text raises no issue here; the button covers that case by staying disabled while
    // there are no valid ids.
    const { valid, invalid } = parseOrderIds(text);
    if (invalid.length > 0)
      issues.push({ code: "custom", input: text, message: describeInvalidOrderIds(invalid) });
    return valid;
  }),
  note: z.string().trim(),
});

const EMPTY_VALUES = { orderIds: "", note: "" };

export function BlockOrdersForm({ block }: Pick<ReviewActions, "block">) {
  // This form doesn't show request errors, because `block` already does.
  const form = useForm({
    unsavedName: false,
    schema,
    defaults: EMPTY_VALUES,
    validateOn: "change",
    send: block.runAsync,
    errorMessage: false,
    getNextValues: () => EMPTY_VALUES,
  });
  const { valid, invalid } = parseOrderIds(useWatch({ control: form.control, name: "orderIds" }));
  return (
    <Form form={form} className="grid gap-4">
      <TextareaField
        form={form}
        name="orderIds"
        label="Order ids"
        rows={5}
        placeholder="123-1234567-1234567"
        hint="One per line, or separated by commas or spaces."
      />
      <TextField form={form} name="note" label="Note" optional maxLength={300} />
      <SubmitButton
        form={form}
        variant="quiet"
        disabled={valid.length === 0 || invalid.length > 0 || block.pending}
        className="justify-self-start"
      >
        <Ban aria-hidden="true" />
        {valid.length < 2 ? "Block order" : `Block ${valid.length} orders`}
      </SubmitButton>
    </Form>
  );
}
