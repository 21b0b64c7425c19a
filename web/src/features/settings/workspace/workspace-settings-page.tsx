/*
 * Lays out the workspace settings page: members, AI usage, history retention and deletion. The
 * first two panels are wrapped in a SettingsSection here, but RetentionSection brings its own
 * inside its form, so wrapping it again would nest one section in another.
 */
import { DeleteWorkspaceSection } from "../parts/deletion-controls.tsx";
import { SettingsFrame } from "../settings-frame.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { AiUsagePanel } from "./ai-usage-panel.tsx";
import { MembersPanel } from "./members-panel.tsx";
import { RetentionSection } from "./retention-section.tsx";

export const WorkspaceSettingsPage = () => (
  <SettingsFrame>
    <SettingsSection
      id="members"
      title="Team members"
      description="Who can open this workspace, and what each person can do."
    >
      <MembersPanel />
    </SettingsSection>
    <SettingsSection
      id="ai-usage"
      title="AI usage"
      description="The read-only assistant and plain-English search: what this workspace has used this month."
    >
      <AiUsagePanel />
    </SettingsSection>
    <RetentionSection />
    <DeleteWorkspaceSection />
  </SettingsFrame>
);
