// Inline the image, because the splash screen appears before anything else can load.
import LOGO_DATA_URL from "../../../icon.svg?inline";

interface LogoProps {
  /**
   * Replaces the default classes, so include a size. The classes aren't merged, because the first screen doesn't load
   * `mergeClasses`.
   */
  className?: string;
  /** The logo's name for screen readers. Pass null if the name Zanquill is already next to the logo. */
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
