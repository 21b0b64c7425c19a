// Inline the image, because the splash screen appears before anything else can load.
import LOGO_DATA_URL from "../../../icon.svg?inline";

interface LogoProps {
  /**
   * Replaces the default size, so it must set one too. The first screen doesn't load `mergeClasses`, which would keep
   * the default.
   */
  className?: string;
  /** Null if the product's name is beside the logo. */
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
