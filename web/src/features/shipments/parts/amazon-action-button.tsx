import { Button, type ButtonProps } from "#ui/controls/button.tsx";

/** If the button is disabled, `title` should say why. */
export const AmazonActionButton = ({
  pending = false,
  disabled,
  variant = "amazon",
  ...attributes
}: ButtonProps & { pending?: boolean }) => (
  <Button type="button" variant={variant} loading={pending} disabled={disabled || pending} {...attributes} />
);
