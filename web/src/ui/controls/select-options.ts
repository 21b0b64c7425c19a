/** Turns labels into options for a select, in the same order. */
export const toSelectOptions = (labels: Record<string, string>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label }));

export const findOptionLabel = (options: readonly { value: unknown; label: string }[], value: unknown) =>
  options.find((option) => option.value === value)?.label;

/** Returns the value if it is one of the known values, or else undefined. */
export const findKnownValue = <Known>(knownValues: readonly Known[], value: unknown) =>
  knownValues.find((it) => it === value);
