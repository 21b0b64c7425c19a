import type { ComponentType } from "react";

/** The default export of a `<name>.gallery.tsx`, here or anywhere in `features/`: one section of the gallery. */
export interface GallerySection {
  title: string;
  /** Sections stand in the order of these numbers; those of features begin at 200. */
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
