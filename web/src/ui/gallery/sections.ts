import type { ComponentType } from "react";

/** A section of the gallery. It's the default export of a `<name>.gallery.tsx` file, here or in `features/`. */
export interface GallerySection {
  title: string;
  /** Sections are sorted by this number. Those of features start at 200. */
  order: number;
  Demo: ComponentType;
}

const modules = import.meta.glob<{ default: GallerySection }>(
  ["./*.gallery.tsx", "../../features/**/*.gallery.tsx"],
  { eager: true },
);

export const SECTIONS = Object.values(modules)
  .map((module) => module.default)
  .sort((a, b) => a.order - b.order || a.title.localeCompare(b.title));
