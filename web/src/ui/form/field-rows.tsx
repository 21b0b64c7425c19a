import { Plus, X } from "lucide-react";
import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import {
  type FieldArray,
  type FieldArrayPath,
  type FieldValues,
  useFieldArray,
  useFormState,
} from "react-hook-form";
import { Button } from "../button.tsx";
import { FieldNote } from "../form-field.tsx";
import { messagesOf } from "./messages.ts";
import { usePlace } from "./places.ts";
import type { FormHandle } from "./use-form.ts";

interface FieldRowsProps<Values extends FieldValues, Name extends FieldArrayPath<Values>> {
  form: FormHandle<Values>;
  name: Name;
  /** What one row is called: "tier". */
  item: string;
  addLabel?: string;
  newRow: FieldArray<Values, Name>;
  least?: number;
  most?: number;
  /** For rows whose fields show no labels. */
  hideLabels?: boolean;
  disabled?: boolean;
  /** The fields of a row, by its place in the list. */
  children: (index: number) => ReactNode;
}

/** Rows that can be added and removed. The focus follows: to a new row, and from a removed one to the button. */
export function FieldRows<Values extends FieldValues, Name extends FieldArrayPath<Values>>({
  form: { control, places },
  name,
  item,
  addLabel = `Add ${item}`,
  newRow,
  least = 0,
  most = Infinity,
  hideLabels = false,
  disabled = false,
  children,
}: FieldRowsProps<Values, Name>) {
  const { fields, append, remove } = useFieldArray({ control, name });
  const message = messagesOf(useFormState({ control }).errors)[name];
  return (
    <div className="grid gap-3">
      {fields.map(({ id }, index) => (
        <div key={id} className="flex items-start gap-2">
          <div className="grid min-w-0 flex-1 grid-cols-2 gap-3">{children(index)}</div>
          <Button
            type="button"
            variant="ghost"
            size="icon"
            aria-label={`Remove ${item} ${index + 1}`}
            disabled={disabled || fields.length <= least}
            onClick={() => {
              flushSync(() => remove(index));
              places.focusFirst([name]);
            }}
            className={hideLabels ? undefined : "mt-5.5 aura:mt-6.5"}
          >
            <X aria-hidden="true" />
          </Button>
        </div>
      ))}
      <FieldNote error={message} />
      <Button
        ref={usePlace(places, name)}
        type="button"
        size="sm"
        disabled={disabled || fields.length >= most}
        className="justify-self-start"
        onClick={() => append(newRow)}
      >
        <Plus aria-hidden="true" />
        {addLabel}
      </Button>
    </div>
  );
}
