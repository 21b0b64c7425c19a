/*
 * Connects a `RowList` to a list field of a form: adding and removing rows changes the form's
 * values, and an error about the list appears in the note below it. The element that gets `addRef`
 * is registered under the list's name, so the form can find and focus it when the list has an
 * error.
 */
import {
  type FieldArray,
  type FieldArrayPath,
  type FieldValues,
  useFieldArray,
  useFormState,
} from "react-hook-form";
import { RowList, type RowListProps } from "../page/row-list.tsx";
import { useFieldElementRef } from "./field-elements.ts";
import { FieldNote } from "./form-field.tsx";
import { flattenErrors } from "./messages.ts";
import type { FormHandle } from "./use-form.ts";

interface FieldRowsProps<Values extends FieldValues, Name extends FieldArrayPath<Values>>
  extends Pick<RowListProps, "minRows" | "maxRows" | "hideLabels" | "disabled" | "children"> {
  form: FormHandle<Values>;
  name: Name;
  /** The name of one row, such as "tier". */
  rowName: string;
  addLabel?: string;
  newRow: FieldArray<Values, Name>;
}

/** A list in a form. Users can add and remove its rows. */
export function FieldRows<Values extends FieldValues, Name extends FieldArrayPath<Values>>({
  form: { control, fieldElements },
  name,
  rowName,
  addLabel = `Add ${rowName}`,
  newRow,
  ...listProps
}: FieldRowsProps<Values, Name>) {
  // The library generates an `id` for each row, which serves as its key. With indexes as keys,
  // removing row 1 would hand its inputs to row 2.
  const { fields, append, remove } = useFieldArray({ control, name });
  const message = flattenErrors(useFormState({ control }).errors)[name];
  return (
    <RowList
      {...listProps}
      rowKeys={fields.map(({ id }) => id)}
      onAdd={() => append(newRow)}
      onRemove={remove}
      addLabel={addLabel}
      getRemoveLabel={(number) => `Remove ${rowName} ${number}`}
      addRef={useFieldElementRef(fieldElements, name)}
      note={<FieldNote error={message} />}
    />
  );
}
