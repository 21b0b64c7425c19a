/*
 * Renders the two forms that write to watchlists: one creates a list, the other adds a product to
 * an existing list. Both hand useForm a schema, blank defaults and a send function, so the
 * endpoint gets parsed values rather than the raw text. Both writes carry the plane they belong to
 * and name the watchlist data as what they invalidate.
 */
import { Plus } from "lucide-react";
import { z } from "zod";
import { affectedBy, type DataPlane, endpoints } from "#core/api/endpoints.ts";
import { Input } from "#ui/controls/input.tsx";
import { Form, SubmitButton } from "#ui/form/form.tsx";
import { FieldNote } from "#ui/form/form-field.tsx";
import { TextField } from "#ui/form/text-fields.tsx";
import { useField } from "#ui/form/use-field.ts";
import { useForm } from "#ui/form/use-form.ts";
import { type PlaneWatchlist, WATCH_ITEM_FORM_SCHEMA } from "./watch-items.ts";

/**
 * The page's empty state finds the name field by this id to focus it, so the form should be on the
 * page only once.
 */
export const NEW_WATCHLIST_FIELD_ID = "new-watchlist-name";

/**
 * Trimming comes first, so a name of spaces fails the minimum and " Toys " is sent as "Toys".
 */
const NEW_LIST_SCHEMA = z.object({
  name: z.string().trim().min(1, "Give the list a name").max(120, "Keep the name under 120 characters"),
});
const EMPTY_LIST = { name: "" };

export function NewWatchlistForm({ plane }: { plane: DataPlane }) {
  const form = useForm({
    unsavedName: "your new watchlist",
    schema: NEW_LIST_SCHEMA,
    defaults: EMPTY_LIST,
    send: ({ name }) => endpoints.createWatchlist(name, plane),
    // Returns blanks instead of the name just sent, so the values that count as saved are those of
    // an empty form.
    toSavedValues: () => EMPTY_LIST,
    invalidates: affectedBy.watchlist,
    successMessage: ({ name }) => `Created “${name}”`,
  });
  return (
    <Form
      form={form}
      className="grid grid-cols-[15rem_max-content] items-start gap-2 border-rule @5xl/main:grid-cols-1 @5xl/main:border-t @5xl/main:pt-3"
    >
      <TextField
        form={form}
        name="name"
        id={NEW_WATCHLIST_FIELD_ID}
        label="New watchlist name"
        hideLabel
        placeholder="Name, e.g. Q4 toys"
      />
      <SubmitButton form={form} variant="quiet">
        {!form.saving && <Plus aria-hidden="true" />}
        New watchlist
      </SubmitButton>
    </Form>
  );
}

/**
 * All three are strings because the inputs hold text. The schema turns the blank cost and note
 * into null on submit.
 */
const EMPTY_ITEM = { asin: "", target_buy_cost: "", note: "" };

/**
 * Keyed by plane. The source is sent with each typed-in product, and the note is the hint shown
 * under the form.
 */
const MANUAL_ENTRY = {
  amazon: {
    source: "manual",
    note: "Zanquill keeps typed-in products for reference and never monitors them on Amazon.",
  },
  keepa: {
    source: "keepa_research",
    note: "Products added here are Keepa research: they are never looked up on your Amazon account.",
  },
};

export function AddWatchItemForm({ list: { id, name, plane } }: { list: PlaneWatchlist }) {
  const form = useForm({
    unsavedName: "this watchlist",
    recordId: id,
    schema: WATCH_ITEM_FORM_SCHEMA,
    defaults: EMPTY_ITEM,
    // The source comes from the list's plane and not from the user. An Amazon list sends, for
    // example, asin "B0SB000001", cost 0, note null and source "manual".
    send: (item) => endpoints.addWatchItem(id, { ...item, source: MANUAL_ENTRY[plane].source }, plane),
    toSavedValues: () => EMPTY_ITEM,
    invalidates: affectedBy.watchlist,
    successMessage: ({ asin }) => `Watching ${asin}`,
  });
  // The array literal calls useField three times in the same order on each render, as hooks
  // require. The result is mapped twice below: first for the row of inputs, then for their
  // messages.
  const fields = [
    useField({
      form,
      name: "asin",
      label: "ASIN",
      placeholder: "ASIN",
      maxLength: 10,
      className: "w-32 uppercase",
    }),
    useField({
      form,
      name: "target_buy_cost",
      label: "Target buy cost in dollars (optional)",
      placeholder: "Target buy cost ($)",
      inputMode: "decimal" as const,
      className: "w-40",
    }),
    useField({
      form,
      name: "note",
      label: "Note (optional)",
      placeholder: "Note (optional)",
      className: "w-32 flex-1",
    }),
  ];
  // The messages sit under the whole row instead of beside each input, so each FieldNote takes the
  // id that its input names in aria-describedby. The plane's hint shows only while no field has an
  // error.
  return (
    <Form
      form={form}
      aria-label={`Add a product to ${name}`}
      className="grid grid-cols-1 gap-2 border-rule border-t p-panel"
    >
      <h3 className="font-medium text-copy text-ink">Add a product</h3>
      <div className="flex flex-wrap items-center gap-2">
        {fields.map(({ value, onChange, fieldProps, controlProps }) => (
          <Input
            key={controlProps.id}
            {...controlProps}
            aria-label={String(fieldProps.label)}
            autoComplete="off"
            value={value}
            onChange={onChange}
            className={fieldProps.className}
          />
        ))}
        <SubmitButton form={form} variant="secondary">
          Add product
        </SubmitButton>
      </div>
      {fields.map(({ fieldProps, controlProps }) => (
        <FieldNote key={controlProps.id} id={controlProps["aria-describedby"]} error={fieldProps.error} />
      ))}
      {fields.every(({ fieldProps }) => !fieldProps.error) && <FieldNote hint={MANUAL_ENTRY[plane].note} />}
    </Form>
  );
}
