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
  const { label, preview, initialTheme } = LAYOUTS.find((option) => option.layout === layout)!;
  const shownTheme = theme ?? initialTheme;
  return (
    <img
      src={preview[shownTheme]}
      alt={`${label} layout in the ${shownTheme} theme`}
      width={1440}
      height={900}
      loading="eager"
      decoding="async"
      className={mergeClasses("h-auto w-full", className)}
    />
  );
}
