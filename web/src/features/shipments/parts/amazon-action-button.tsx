import { Button, type ButtonProps } from "#ui/controls/button.tsx";

/** Its `title` gives the reason where it is disabled. */
export const AmazonActionButton = ({
  pending = false,
  disabled,
  variant = "amazon",
  ...attributes
}: ButtonProps & { pending?: boolean }) => (
  <Button type="button" variant={variant} loading={pending} disabled={disabled || pending} {...attributes} />
);
