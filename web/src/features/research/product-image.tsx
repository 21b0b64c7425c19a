import { mergeClasses } from "#ui/merge-classes.ts";

interface ProductImageProps {
  src: string | undefined;
  alt?: string;
  /** Must set the size. */
  className: string;
}

/** A product's image, or an empty frame if it has none. */
export const ProductImage = ({ src, alt = "", className }: ProductImageProps) => (
  <span className={mergeClasses("block shrink-0 overflow-hidden rounded-card bg-well", className)}>
    {src && <img src={src} alt={alt} loading="lazy" className="size-full object-contain" />}
  </span>
);
