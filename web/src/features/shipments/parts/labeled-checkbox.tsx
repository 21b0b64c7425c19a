/*
 * Pairs a controlled checkbox with a clickable label and reports changes as plain booleans.
 */
import { type ReactNode, useId } from "react";
import { Checkbox } from "#ui/controls/checkbox.tsx";
import { Label } from "#ui/controls/label.tsx";

interface LabeledCheckboxProps {
  checked: boolean;
  disabled?: boolean;
  /**
   * Any checkbox state other than `true` arrives here as false.
   */
  onChange(checked: boolean): void;
  children: ReactNode;
}

/** A checkbox with its label, for use outside a form. */
export function LabeledCheckbox({ onChange, children, ...checkboxProps }: LabeledCheckboxProps) {
  // Ties the label to its checkbox, and stays unique when several are rendered.
  const id = useId();
  return (
    <div className="flex items-center gap-2">
      <Checkbox id={id} {...checkboxProps} onCheckedChange={(checked) => onChange(checked === true)} />
      <Label htmlFor={id} className="font-normal">
        {children}
      </Label>
    </div>
  );
}
