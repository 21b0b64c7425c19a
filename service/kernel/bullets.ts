/**
 * Drops empty entries first, so they leave no bare dash.
 */
export const formatBullets = (lines: unknown[]) =>
  lines
    .filter(Boolean)
    .map((line) => `- ${line}`)
    .join("\n");
