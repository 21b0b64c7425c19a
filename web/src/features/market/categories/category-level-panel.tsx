/*
 * Shows one level of the category tree as a panel: the open category's totals and links in the
 * header, its subcategories as rows, and a pager in the footer. It holds no state. The parent
 * supplies the level and page, and clicks go back to it through onPage and onOpen. While another
 * level loads, the old rows stay usable but dimmed, and the pager is disabled.
 */
import { ChevronRight } from "lucide-react";
import type { KeepaCategory, KeepaCategoryLevel } from "#core/api/records/keepa.ts";
import { formatInteger } from "#shared/format.ts";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { PlainUnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { formatPageRange, Pager } from "#ui/table/pager.tsx";
import { categoryKeepaLinks } from "./category-links.ts";

interface CategoryLevelPanelProps {
  level: KeepaCategoryLevel;
  /**
   * Counts from zero and belongs to the level on screen, not the one being requested, so the pager
   * agrees with the rows during an update.
   */
  page: number;
  /** Whether the requested level is still loading. Until then, the panel shows the previous one. */
  updating: boolean;
  onPage: (page: number) => void;
  onOpen: (id: number) => void;
}

/**
 * The pager also shows on the last page, where has_more is false, because page > 0 still holds and
 * the user needs a way back. With 120 subcategories and 50 per page, page 2 has offset 100 and 20
 * rows, so its range is 101–120.
 */
export function CategoryLevelPanel({ level, page, updating, onPage, onOpen }: CategoryLevelPanelProps) {
  const { node, children, total_children: total } = level;
  // The path ends with the open category itself, so a length of 1 means that it's directly below
  // the root. The rows use a different test: they are top-level when there is no node at all.
  const isTopLevel = level.path?.length === 1;
  // The root has no node, so it gets no links and the header shows no actions.
  const links = node && categoryKeepaLinks(node, isTopLevel);
  // If there is no product count, the description leaves that part out and reads "14
  // subcategories" instead of "950 products · 14 subcategories".
  const products = formatInteger(node?.product_count);
  return (
    <Panel
      flush
      aria-busy={updating || undefined}
      title={node?.name ?? "Amazon's top-level categories"}
      description={`${products ? `${products} products · ` : ""}${formatInteger(total)} ${node ? "subcategories" : "categories"}`}
      actions={
        links && (
          <>
            <LinkButton href={links.bestSellers} variant="keepa" size="sm">
              Best sellers
            </LinkButton>
            <LinkButton href={links.findProducts} variant="quiet" size="sm">
              Find products
            </LinkButton>
          </>
        )
      }
      footer={
        (page > 0 || level.has_more) && (
          <Pager page={page} hasNext={level.has_more} disabled={updating} onPage={onPage}>
            {formatPageRange(level.offset, children.length, total)}
          </Pager>
        )
      }
    >
      {children.length === 0 ? (
        <EmptyState title="This is the most specific category">
          It has no subcategories. Open its best sellers or find products in it.
        </EmptyState>
      ) : (
        <ul
          ref={enableRowNavigation}
          aria-label={node ? `Subcategories of ${node.name}` : "Top-level categories"}
          className={`transition-opacity ${updating ? "opacity-60 delay-150" : ""}`}
        >
          {children.map((category) => (
            <CategoryTreeRow
              key={category.id}
              category={category}
              isTopLevel={!node}
              onOpen={() => onOpen(category.id)}
            />
          ))}
        </ul>
      )}
    </Panel>
  );
}

interface CategoryTreeRowProps {
  category: KeepaCategory;
  isTopLevel: boolean;
  onOpen: () => void;
}

/**
 * A leaf has no level to open, so its name is plain text. Other names are real buttons, which
 * makes them work with Enter as well as a click. The Brands link depends on isTopLevel, because
 * categoryKeepaLinks returns null for it on deeper categories.
 */
function CategoryTreeRow({ category, isTopLevel, onOpen }: CategoryTreeRowProps) {
  const { name, is_leaf: isLeaf } = category;
  const links = categoryKeepaLinks(category, isTopLevel);
  return (
    <li className="flex min-h-10 items-center gap-x-4 border-rule border-t px-panel py-1.5 text-copy">
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2">
        {isLeaf ? (
          <span className="text-ink">{name}</span>
        ) : (
          <button
            type="button"
            className="wrap-anywhere flex items-center gap-0.5 rounded-tag text-left font-medium text-ink underline-offset-3 hover:underline"
            onClick={onOpen}
          >
            {name}
            <ChevronRight aria-hidden="true" className="size-4 shrink-0 text-ink-3" />
          </button>
        )}
        <span className="text-ink-3 text-label">
          {isLeaf ? "No" : formatInteger(category.child_count)} subcategories
        </span>
      </div>
      <p className="text-ink-3 text-label">
        <ProductCountFigure n={category.product_count} /> products
      </p>
      <div className="-mr-2 flex">
        <LinkButton href={links.bestSellers} variant="ghost" size="xs">
          Best sellers
        </LinkButton>
        <LinkButton href={links.findProducts} variant="ghost" size="xs">
          Find products
        </LinkButton>
        {links.brands && (
          <LinkButton href={links.brands} variant="ghost" size="xs">
            Brands
          </LinkButton>
        )}
      </div>
    </li>
  );
}

/**
 * A missing count shows an unknown mark with the reason, so it can't be mistaken for a category
 * with no products.
 */
const ProductCountFigure = ({ n }: { n: number | null }) => (
  <span className="text-copy text-ink tabular-nums">
    {formatInteger(n) ?? <PlainUnknownValue why="Keepa didn't report a product count for this category" />}
  </span>
);
