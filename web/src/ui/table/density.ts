import type { LayoutStyle } from "../layout/layouts.ts";
import { useLayoutStyle } from "../layout/store.ts";
import { storedState } from "../layout/stored-state.ts";

export type TableDensity = "compact" | "regular" | "comfortable";
/** "auto" leaves it to the layout. */
export type DensitySetting = TableDensity | "auto";

export const DENSITY_LABELS: Record<DensitySetting, string> = {
  auto: "Layout default",
  compact: "Compact",
  regular: "Regular",
  comfortable: "Comfortable",
};

/** In pixels. */
export const DENSITY_ROW_HEIGHTS: Record<TableDensity, number> = {
  compact: 32,
  regular: 40,
  comfortable: 52,
};

export const isTableDensity = (value: unknown): value is TableDensity =>
  typeof value === "string" && Object.hasOwn(DENSITY_ROW_HEIGHTS, value);

const setting = storedState<DensitySetting>({
  key: "zq-density",
  read: (text) => (isTableDensity(text) ? text : "auto"),
  write: (density) => (density === "auto" ? null : density),
});

/** The row height of every table on this device; a table's own choice wins over it. */
export const useDensitySetting = setting.use;
export const setDensitySetting = setting.set;

export function resolveDensity(
  density: DensitySetting,
  style: LayoutStyle,
  isDataTable: boolean,
): TableDensity {
  if (density !== "auto") return density;
  return style === "tide" && isDataTable ? "compact" : "regular";
}

export function useResolvedDensity(isDataTable = false): TableDensity {
  const [style] = useLayoutStyle();
  return resolveDensity(useDensitySetting(), style, isDataTable);
}
