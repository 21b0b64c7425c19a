/** Turns labels into options for a select, in the same order. */
export const choicesFrom = (labels: Record<string, string>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label }));

export const labelIn = (choices: readonly { value: unknown; label: string }[], value: unknown) =>
  choices.find((choice) => choice.value === value)?.label;

/** Returns the value if it is one of the known values, or else undefined. */
export const oneOf = <Known>(known: readonly Known[], value: unknown) => known.find((it) => it === value);
