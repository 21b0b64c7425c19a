import { type ComponentProps, type ReactNode, type Ref, useId } from "react";
import { InstantSelect } from "#ui/controls/native-select.tsx";
import { getAmbiguityError } from "#ui/controls/typed-number.ts";
import { UnitInput } from "#ui/controls/unit-input.tsx";
import { FieldNote, fieldA11yProps } from "#ui/form/form-field.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Panel } from "#ui/page/panel.tsx";
import { TableViewOptions } from "#ui/table/table-view-options.tsx";

/** Shows the filters next to the results, or above them in a narrow window. */
export const ExplorerLayout = ({
  filters,
  resultsRef,
  children,
}: {
  filters: ReactNode;
  resultsRef: Ref<HTMLDivElement>;
  children: ReactNode;
}) => (
  <div className="grid items-start gap-4 @5xl/main:grid-cols-[18.75rem_minmax(0,1fr)]">
    {filters}
    <div ref={resultsRef} className="min-w-0">
      {children}
    </div>
  </div>
);

export const ExplorerFilterRail = ({
  title,
  description,
  children,
}: {
  title: string;
  description: string;
  children: ReactNode;
}) => (
  <Panel
    as="aside"
    aria-label="Filters"
    title={title}
    description={description}
    className="top-[calc(var(--app-header-h,0px)+1rem)] @5xl/main:sticky @5xl/main:max-h-[calc(100dvh-var(--app-header-h,0px)-2rem)] @5xl/main:overflow-y-auto"
    // When the filters are above the results, several share a row to save height.
    bodyClassName="grid items-start gap-4 @xl/main:@max-5xl/main:grid-cols-3"
  >
    {children}
  </Panel>
);

export const FILTER_LABEL_CLASS = "font-medium text-ink-2 text-label";

export const RailField = ({
  label,
  hint,
  className,
  children,
}: {
  label: ReactNode;
  hint?: string;
  className?: string;
  children: ReactNode;
}) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the control is the child
  <label className={mergeClasses("grid min-w-0 content-start gap-1.5", className)}>
    <span className={FILTER_LABEL_CLASS}>{label}</span>
    {children}
    {hint && <span className="text-ink-3 text-label">{hint}</span>}
  </label>
);

export const FilterNote = ({ children }: { children: ReactNode }) => (
  <p className="col-span-full text-ink-3 text-label">{children}</p>
);

interface FilterInputProps extends ComponentProps<typeof UnitInput> {
  /** Whether the text is unreadable. The filter has no effect in this case. */
  isInvalid: boolean;
  /** The error message. By default, it explains an ambiguous price, or asks for a price or a number. */
  errorMessage?: string;
}

export function FilterInput({ isInvalid, errorMessage, ...inputProps }: FilterInputProps) {
  const id = useId();
  const error =
    isInvalid &&
    (errorMessage ??
      getAmbiguityError(String(inputProps.value)) ??
      (inputProps.prefix === "$" ? "Enter a price like 12.50" : "Enter a number"));
  return (
    <div className="grid gap-1.5">
      <UnitInput {...inputProps} {...fieldA11yProps(id, error)} />
      <FieldNote id={`${id}-error`} error={error} />
    </div>
  );
}

export const RangeFields = ({ from, to }: { from: ReactNode; to: ReactNode }) => (
  <div className="grid grid-cols-[1fr_auto_1fr] items-start gap-2">
    {from}
    <span className="flex h-field items-center text-ink-3 text-label">to</span>
    {to}
  </div>
);

interface CountSelectProps extends Omit<ComponentProps<"select">, "onChange"> {
  counts?: readonly number[];
  onChange: (count: number) => void;
}

/** Selects how many products to list. */
export const CountSelect = ({ counts = [25, 50, 100], onChange, ...selectProps }: CountSelectProps) => (
  <InstantSelect {...selectProps} onChange={({ target }) => onChange(Number(target.value))}>
    {counts.map((count) => (
      <option key={count}>{count}</option>
    ))}
  </InstantSelect>
);

/** The table extends to the panel's edges. Everything above and below it is indented. */
export const ResultsPanel = (props: ComponentProps<typeof Panel>) => (
  <Panel
    flush
    // Select the pager as the second-to-last child. With the `+` combinator, the browser would restyle the whole list
    // whenever a row is added.
    bodyClassName="[&>[data-slot=data-table]>:not([data-slot=data-table-frame])]:mx-panel [&>[data-slot=data-table]>:nth-last-child(2):not([data-slot=data-table-frame])]:mb-3"
    {...props}
  />
);

export const ResultsToolbar = ({ children, end }: { children?: ReactNode; end?: ReactNode }) => (
  <div className="mx-panel flex min-h-8 flex-wrap items-center gap-2">
    {children}
    <div className="ml-auto flex flex-wrap items-center gap-2">
      {end}
      <TableViewOptions />
    </div>
  </div>
);
