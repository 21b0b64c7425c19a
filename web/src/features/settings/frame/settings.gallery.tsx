/*
 * Shows sample settings sections in the gallery: an ordinary one with rows and a footer, and a
 * danger one that has only a header and an action. The content is fixed, and the buttons have no
 * handlers.
 */
import { useId } from "react";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Switch } from "#ui/controls/switch.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { SettingsRow, SettingsSection } from "../settings-section.tsx";

function Demo() {
  // Keeps the ids unique if the demo is rendered twice. Each `htmlFor` has to equal the id of its
  // control. The email row is plain text, so it has none.
  const id = useId();
  return (
    <Surface as="div" padding="lg" data-settings-sheet="" className="grid max-w-190 gap-7">
      <SettingsSection
        title="Profile"
        description="How colleagues see you."
        footer={<Button variant="primary">Save</Button>}
      >
        <SettingsRow label="Name" description="Shown in the audit log." htmlFor={`${id}name`}>
          <Input id={`${id}name`} defaultValue="Nora Lindqvist" />
        </SettingsRow>
        <SettingsRow label="Weekly summary" htmlFor={`${id}summary`}>
          <Switch id={`${id}summary`} defaultChecked />
        </SettingsRow>
        <SettingsRow label="Email">nora@example.com</SettingsRow>
      </SettingsSection>
      <SettingsSection
        tone="danger"
        title="Delete account"
        description="This can't be undone."
        actions={<Button variant="danger">Delete</Button>}
      />
    </Surface>
  );
}

export default { title: "Settings sections", order: 210, Demo };
