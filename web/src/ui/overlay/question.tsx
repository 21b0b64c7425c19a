import type { ComponentProps, ReactNode } from "react";
import { Button } from "../controls/button.tsx";
import {
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "./dialog.tsx";

interface QuestionProps extends Omit<ComponentProps<typeof DialogContent>, "title"> {
  title: ReactNode;
  description: ReactNode;
  /** The text of the button that closes the dialog. */
  cancelLabel?: ReactNode;
  shouldFocusCancel?: boolean;
  /** The button that confirms the action. */
  action: ReactNode;
}

/** The content of a `Dialog` that asks the user to confirm an action. */
export const Question = ({
  title,
  description,
  cancelLabel = "Cancel",
  shouldFocusCancel,
  action,
  children,
  ...attributes
}: QuestionProps) => (
  <DialogContent size="sm" {...attributes}>
    <DialogHeader>
      <DialogTitle>{title}</DialogTitle>
      <DialogDescription asChild>
        <div>{description}</div>
      </DialogDescription>
    </DialogHeader>
    {children}
    <DialogFooter>
      <DialogClose asChild>
        <Button type="button" variant="quiet" autoFocus={shouldFocusCancel}>
          {cancelLabel}
        </Button>
      </DialogClose>
      {action}
    </DialogFooter>
  </DialogContent>
);
