/**
 * Limits a percentage to 0–100: 130 gives 100, -5 gives 0.
 */
export const clampPercent = (percent: number) => Math.min(100, Math.max(0, percent));
