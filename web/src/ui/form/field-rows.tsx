import {
  type FieldArray,
  type FieldArrayPath,
  type FieldValues,
  useFieldArray,
  useFormState,
} from "react-hook-form";
import { RowList, type RowListProps } from "../page/row-list.tsx";
import { FieldNote } from "./form-field.tsx";
import { messagesOf } from "./messages.ts";
import { usePlace } from "./places.ts";
import type { FormHandle } from "./use-form.ts";

interface FieldRowsProps<Values extends FieldValues, Name extends FieldArrayPath<Values>>
  extends Pick<RowListProps, "least" | "most" | "hideLabels" | "disabled" | "children"> {
  form: FormHandle<Values>;
  name: Name;
  /** The name of one row, such as "tier". */
  item: string;
  addLabel?: string;
  newRow: FieldArray<Values, Name>;
}

/** A list in a form. Users can add and remove its rows. */
export function FieldRows<Values extends FieldValues, Name extends FieldArrayPath<Values>>({
  form: { control, places },
  name,
  item,
  addLabel = `Add ${item}`,
  newRow,
  ...list
}: FieldRowsProps<Values, Name>) {
  const { fields, append, remove } = useFieldArray({ control, name });
  const message = messagesOf(useFormState({ control }).errors)[name];
  return (
    <RowList
      {...list}
      rowKeys={fields.map(({ id }) => id)}
      onAdd={() => append(newRow)}
      onRemove={remove}
      addLabel={addLabel}
      removeLabel={(number) => `Remove ${item} ${number}`}
      addRef={usePlace(places, name)}
      note={<FieldNote error={message} />}
    />
  );
}
