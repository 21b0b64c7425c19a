/** The options of a select, in the order of their labels. */
export const choicesFrom = (labels: Record<string, string>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label }));

export const labelIn = (choices: readonly { value: unknown; label: string }[], value: unknown) =>
  choices.find((choice) => choice.value === value)?.label;

/** The value, if it is among the known ones. */
export const oneOf = <Known>(known: readonly Known[], value: unknown) => known.find((it) => it === value);
