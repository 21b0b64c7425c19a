/*
 * Renders a small pill-shaped link whose arrow moves slightly on hover, unless the user prefers
 * reduced motion.
 */
import { ArrowRight } from "lucide-react";
import type { ComponentProps } from "react";
import { buttonVariants } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";

/**
 * A className replaces the default -mr-2 instead of adding to it, so a caller can pull the link to
 * the other side with -ml-2.
 */
export const ArrowLink = ({ className = "-mr-2", children, ...attributes }: ComponentProps<typeof Link>) => (
  <Link
    className={buttonVariants({
      variant: "ghost",
      size: "xs",
      className: `group/arrow rounded-pill ${className}`,
    })}
    {...attributes}
  >
    {children}
    <ArrowRight
      aria-hidden="true"
      className="transition-transform motion-safe:group-hover/arrow:translate-x-0.5"
    />
  </Link>
);
