import type { ReactNode } from "react";
import { OneLineTitle } from "#ui/display/one-line-title.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { ProductThumbnail } from "#ui/product/product-thumbnail.tsx";

interface ProductLineProps {
  /** Null shows an empty frame, and undefined shows nothing. */
  image?: string | null;
  name: string;
  /** Shown instead of the plain name. */
  heading?: ReactNode;
  detail?: ReactNode;
  children?: ReactNode;
  className?: string;
}

/** A product in a list or a table, with its image, its name and a line of details. */
export const ProductLine = ({ image, name, heading, detail, children, className }: ProductLineProps) => (
  <div className={mergeClasses("flex min-w-0 flex-1 items-center gap-3", className)}>
    {image !== undefined && (
      <span className="rounded-tag bg-well">
        <ProductThumbnail src={image} />
      </span>
    )}
    <div className="min-w-0 flex-1">
      <div className="truncate font-medium text-ink">{heading ?? <OneLineTitle>{name}</OneLineTitle>}</div>
      {detail && (
        <div
          title={typeof detail === "string" ? detail : undefined}
          className="truncate text-ink-3 text-meta"
        >
          {detail}
        </div>
      )}
      {children}
    </div>
  </div>
);
