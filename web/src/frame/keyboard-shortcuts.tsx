/**
 * Accepts the props of a shortcuts dialog but renders nothing.
 */
interface KeyboardShortcutsDialogProps {
  open: boolean;
  onOpenChange(open: boolean): void;
}

export const KeyboardShortcutsDialog = (_: KeyboardShortcutsDialogProps) => null;
