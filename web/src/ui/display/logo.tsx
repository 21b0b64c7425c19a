// Carried inside the page: the splash shows before anything else could load.
import LOGO_DATA_URL from "../../../icon.svg?inline";

interface LogoProps {
  /** Its size; the first screen goes without the engine that merges classes. */
  className?: string;
  /** Null where the product is named beside it. */
  title?: string | null;
}

export const Logo = ({ className = "size-8", title = "Zanquill" }: LogoProps) => (
  <img
    src={LOGO_DATA_URL}
    alt={title ?? ""}
    aria-hidden={!title || undefined}
    draggable={false}
    className={`shrink-0 select-none ${className}`}
  />
);
