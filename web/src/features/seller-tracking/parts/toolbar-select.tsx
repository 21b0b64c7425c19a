/*
 * Wraps the shared select for use in a toolbar, where there is no room for a visible label. The
 * caller owns the value and gets the new one through the change callback.
 */
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "#ui/controls/select-menu.tsx";

interface ToolbarSelectProps<Value extends string> {
  label: string;
  describedBy?: string;
  /**
   * Values must be unique, because each one is also the React key of its item.
   */
  options: readonly (readonly [value: Value, label: string])[];
  value: Value;
  onChange: (value: Value) => void;
}

export const ToolbarSelect = <Value extends string>({
  label,
  describedBy,
  options,
  value,
  onChange,
}: ToolbarSelectProps<Value>) => (
  <Select value={value} onValueChange={onChange}>
    <SelectTrigger
      aria-label={label}
      aria-describedby={describedBy}
      data-toolbar-field=""
      className="h-8 max-w-56 gap-1 px-2.5 aura:text-control"
    >
      <SelectValue />
    </SelectTrigger>
    <SelectContent position="popper" align="start">
      {options.map(([option, text]) => (
        <SelectItem key={option} value={option}>
          {text}
        </SelectItem>
      ))}
    </SelectContent>
  </Select>
);
