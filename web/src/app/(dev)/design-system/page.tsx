/*
 * Shows the UI gallery in development, and a short notice elsewhere.
 */
import { lazy } from "react";

/**
 * Vite replaces DEV with a constant.
 */
const Gallery = import.meta.env.DEV
  ? lazy(async () => ({ default: (await import("#ui/gallery/gallery.tsx")).Gallery }))
  : null;

export default function DesignSystemPage() {
  return Gallery ? (
    <Gallery />
  ) : (
    <p className="p-10 text-copy text-ink-2">This page is only available in development.</p>
  );
}
