/*
 * Shows a button that opens a sheet with the compact alert form for one product, whose ASIN is
 * passed on as the form's default.
 */
import { Bell } from "lucide-react";
import { useState } from "react";
import { Button } from "#ui/controls/button.tsx";
import { AlertRuleForm } from "./alert-rule-form.tsx";
import { AlertRuleEditorSheet } from "./rule-list/alert-rule-editor-sheet.tsx";

export function CreateAlertButton({ asin }: { asin: string }) {
  // The sheet is rendered only while this is true, so closing it discards the form and its input,
  // and opening it again starts afresh.
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button type="button" variant="ghost" aria-label="Create alert" onClick={() => setOpen(true)}>
        <Bell aria-hidden="true" />
        Alert
      </Button>
      {isOpen && (
        <AlertRuleEditorSheet
          title={`Create an alert for ${asin}`}
          description="Notifies you when the condition becomes true. Manage it on the Alert rules page."
          onClose={() => setOpen(false)}
        >
          {(callbacks) => <AlertRuleForm compact inDrawer defaultAsin={asin} {...callbacks} />}
        </AlertRuleEditorSheet>
      )}
    </>
  );
}
