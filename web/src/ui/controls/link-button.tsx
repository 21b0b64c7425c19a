/*
 * Puts a Link into Button's asChild slot, and takes so few button props that disabled and loading
 * can't be passed.
 */
import { Button, type ButtonProps } from "./button.tsx";
import { Link } from "./link.tsx";

interface LinkButtonProps extends Pick<ButtonProps, "variant" | "size" | "title" | "className" | "children"> {
  href: string;
}

/** A link that looks like a button. */
export const LinkButton = ({ href, children, ...buttonProps }: LinkButtonProps) => (
  <Button asChild {...buttonProps}>
    <Link href={href}>{children}</Link>
  </Button>
);
