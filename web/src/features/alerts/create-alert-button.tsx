import { Bell } from "lucide-react";
import { useState } from "react";
import { Button } from "#ui/controls/button.tsx";
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from "#ui/overlay/sheet.tsx";
import { AlertRuleForm } from "./alert-rule-form.tsx";

export function CreateAlertButton({ asin }: { asin: string }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <Sheet open={isOpen} onOpenChange={setOpen}>
      <SheetTrigger asChild>
        <Button type="button" variant="ghost" aria-label="Create alert">
          <Bell aria-hidden="true" />
          Alert
        </Button>
      </SheetTrigger>
      <SheetContent size="sm">
        <SheetHeader>
          <SheetTitle>Create an alert for {asin}</SheetTitle>
          <SheetDescription>
            Notifies you when the condition becomes true. Manage it on the Alert rules page.
          </SheetDescription>
        </SheetHeader>
        <AlertRuleForm compact inDrawer defaultAsin={asin} onDone={() => setOpen(false)} />
      </SheetContent>
    </Sheet>
  );
}
