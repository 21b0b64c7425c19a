/*
 * Defines how saved items are labelled: a name and icon for each type, and a mark for shared or
 * private. The item rows and the type filter read the same list, so a type that is missing from it
 * gets no filter button.
 */
import {
  Award,
  Columns3,
  FileText,
  FolderTree,
  Lock,
  type LucideIcon,
  Package,
  Search,
  Store,
  Target,
  Users,
} from "lucide-react";
import type { SavedEntityType } from "#core/api/records/sourcing.ts";

/** In the order of the type filter. */
export const SAVED_KINDS: readonly { value: SavedEntityType; label: string; icon: LucideIcon }[] = [
  { value: "brand", label: "Brands", icon: Award },
  { value: "seller", label: "Sellers", icon: Store },
  { value: "asin", label: "Products", icon: Package },
  { value: "category", label: "Categories", icon: FolderTree },
  { value: "search", label: "Searches", icon: Search },
  { value: "report", label: "Reports", icon: FileText },
  { value: "comparison", label: "Comparisons", icon: Columns3 },
  { value: "lead", label: "Leads", icon: Target },
];

/**
 * With iconOnly, the word is hidden visually but stays available to screen readers, since the icon
 * is hidden from them. The trailing space separates the word from any text that follows.
 */
export function SharedMark({ shared, iconOnly }: { shared: boolean; iconOnly?: boolean }) {
  const Icon = shared ? Users : Lock;
  return (
    <span className="relative inline-flex items-center gap-1 font-normal text-ink-3 text-label">
      <Icon aria-hidden="true" className="size-3.5" />
      <span className={iconOnly ? "sr-only" : undefined}>{shared ? "Shared" : "Private"}</span>{" "}
    </span>
  );
}
