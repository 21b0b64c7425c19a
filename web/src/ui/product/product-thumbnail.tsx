import { useState } from "react";
import { mergeClasses } from "../merge-classes.ts";

const SIZES = { sm: "size-6", md: "size-8", row: "size-9", roomy: "size-10", lg: "size-14" };

interface ProductThumbnailProps {
  src?: string | null;
  alt?: string;
  size?: keyof typeof SIZES;
}

/**
 * A product's image on a white background. Without an image, the space stays empty, so that all rows have the same
 * height.
 */
export function ProductThumbnail({ src, alt = "", size = "md" }: ProductThumbnailProps) {
  const [failedSrc, setFailedSrc] = useState<string>();
  return (
    <span data-slot="product-thumbnail" className={mergeClasses("block shrink-0", SIZES[size])}>
      {src && src !== failedSrc && (
        <img
          src={src}
          alt={alt}
          loading="lazy"
          referrerPolicy="no-referrer"
          onError={() => setFailedSrc(src)}
          className="size-full rounded-tag bg-white object-contain outline outline-rule -outline-offset-1"
        />
      )}
    </span>
  );
}
