export const bullets = (lines: unknown[]) =>
  lines
    .filter(Boolean)
    .map((line) => `- ${line}`)
    .join("\n");
