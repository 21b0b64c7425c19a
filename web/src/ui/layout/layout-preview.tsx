import { mergeClasses } from "../merge-classes.ts";
import { LAYOUTS, type LayoutName, type ResolvedTheme } from "./layouts.ts";

interface LayoutPreviewProps {
  layout: LayoutName;
  /** The default is the layout's initial theme. */
  theme?: ResolvedTheme;
  className?: string;
}

/** A screenshot of the application in one of the layouts. */
export function LayoutPreview({ layout, theme, className }: LayoutPreviewProps) {
  const { label, preview, homeTheme } = LAYOUTS.find((option) => option.layout === layout)!;
  const shown = theme ?? homeTheme;
  return (
    <img
      src={preview[shown]}
      alt={`${label} layout in the ${shown} theme`}
      width={1440}
      height={900}
      loading="eager"
      decoding="async"
      className={mergeClasses("h-auto w-full", className)}
    />
  );
}
