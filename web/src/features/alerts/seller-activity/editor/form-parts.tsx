/*
 * Provides the building blocks of the seller activity form: groups, error messages, checkboxes,
 * number fields and removable chips. They hold no form state; values come in as props and changes
 * go out through callbacks. The controls turn events into plain values first, so the form receives
 * a boolean, a text or an id.
 */
import { X } from "lucide-react";
import { type ComponentProps, type ReactNode, useEffect, useRef } from "react";
import { BareButton } from "#ui/controls/bare-button.tsx";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Input } from "#ui/controls/input.tsx";
import { GROUP_TITLE } from "#ui/display/text-styles.ts";
import { FormField } from "#ui/form/form-field.tsx";

/**
 * The space between title and hint keeps the two apart in the legend's text, since both spans are
 * only separated visually.
 */
export const OfferWatchFieldset = ({
  title,
  hint,
  children,
}: {
  title: string;
  hint?: string;
  children: ReactNode;
}) => (
  <div className="border-rule border-t pt-5">
    <fieldset className="grid min-w-0 gap-3">
      <legend className="mb-3">
        <span className={`block ${GROUP_TITLE}`}>{title}</span>{" "}
        {hint && <span className="block text-ink-3 text-label">{hint}</span>}
      </legend>
      {children}
    </fieldset>
  </div>
);

/**
 * An error message that scrolls into view when it appears. Otherwise, users could miss it, because the submit button is
 * at the bottom of the sheet.
 */
export function GroupError({ children }: { children: ReactNode }) {
  const elementRef = useRef<HTMLParagraphElement>(null);
  // The empty dependency list means that it scrolls on mounting only. If the text changes while
  // the message stays mounted, the page doesn't move again.
  useEffect(() => void elementRef.current?.scrollIntoView({ block: "center" }), []);
  return (
    <p ref={elementRef} role="alert" className="text-label text-negative">
      {children}
    </p>
  );
}

interface CheckRowProps {
  id: string;
  label: string;
  hint?: string;
  /**
   * Undefined stands for a setting without a value and is shown as unchecked.
   */
  checked: boolean | undefined;
  disabled: boolean;
  onChange: (checked: boolean) => void;
}

/**
 * `id` and `disabled` reach the checkbox through the rest props, and the label points to the same
 * id. Comparing with true keeps the checkbox controlled when `checked` is undefined, and turns a
 * state that isn't a boolean into false for `onChange`.
 */
export const OfferWatchCheckRow = ({ label, hint, checked, onChange, ...checkboxProps }: CheckRowProps) => (
  <label
    htmlFor={checkboxProps.id}
    className="grid w-fit grid-cols-[auto_minmax(0,1fr)] items-center gap-x-2.5 text-copy text-ink"
  >
    <Checkbox
      {...checkboxProps}
      checked={checked === true}
      onCheckedChange={(state) => onChange(state === true)}
    />
    {label} {hint && <span className="col-start-2 text-ink-3 text-label">{hint}</span>}
  </label>
);

interface NumberFieldProps extends Omit<ComponentProps<"input">, "onChange"> {
  label: string;
  hint?: string;
  /**
   * Receives the raw text, which is "" for an empty field, so the caller must parse and limit it.
   */
  onChange: (text: string) => void;
}

/**
 * The rest props are spread last, so a caller's `className` or `onFocus` replaces the one set
 * here. Pass an `id`, or the label isn't tied to the input.
 */
export const OfferWatchNumberField = ({
  label,
  hint,
  onChange,
  step = 1,
  ...inputProps
}: NumberFieldProps) => (
  <FormField label={label} hint={hint} htmlFor={inputProps.id}>
    <Input
      type="number"
      inputMode="decimal"
      step={step}
      className="w-28"
      // Select the old value, so that typing replaces it. Editing it would be hard, because each keystroke is clamped.
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => onChange(target.value)}
      {...inputProps}
    />
  </FormField>
);

interface ChipsProps {
  label: string;
  /**
   * The ids must be unique, because they are used as React keys and tell `onRemove` which item to
   * remove.
   */
  items: readonly { id: string; name?: string | null }[];
  disabled: boolean;
  onRemove: (id: string) => void;
}

/**
 * An empty list gives false, which React renders as nothing, so no empty labelled list remains. A
 * chip shows the name followed by the id, or just the id if the name is null or empty; the remove
 * button's label follows the same rule.
 */
export const Chips = ({ label, items, disabled, onRemove }: ChipsProps) =>
  items.length > 0 && (
    <ul
      aria-label={label}
      // The margins keep the focused button clear of the sheet's header and footer.
      className="flex max-h-52 flex-wrap gap-1.5 overflow-y-auto **:scroll-mt-24 **:scroll-mb-16"
    >
      {items.map(({ id, name }) => (
        <li
          key={id}
          className="flex h-7 max-w-full items-center gap-1.5 rounded-ctl bg-well pr-0.5 pl-2.5 text-ink text-label"
        >
          <span className="truncate">{name || id}</span>{" "}
          {name && <span className="text-ink-3 text-meta">{id}</span>}
          <BareButton
            aria-label={`Remove ${name || id}`}
            disabled={disabled}
            className="-ml-1 grid size-6 shrink-0 place-items-center rounded-tag text-ink-3 -outline-offset-2 enabled:hover:text-ink disabled:opacity-40"
            onClick={() => onRemove(id)}
          >
            <X aria-hidden="true" className="size-3.5" />
          </BareButton>
        </li>
      ))}
    </ul>
  );
