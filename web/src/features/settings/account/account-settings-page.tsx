/*
 * Lays out the account page as a column of sections, from the profile down to deleting the
 * account. It holds no state and passes no values to the forms and pickers, which read and save
 * their own. Notifications get just a link, because their settings have a page of their own.
 */
import { ArrowRight } from "lucide-react";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { DeleteAccountSection } from "../parts/deletion-controls.tsx";
import { SettingsFrame } from "../settings-frame.tsx";
import { SettingsRow, SettingsSection } from "../settings-section.tsx";
import { ColorSchemePicker, DensityPicker, LayoutAndThemePicker } from "./appearance-pickers.tsx";
import { DisplayNameForm } from "./display-name-form.tsx";
import { SignInDetails } from "./sign-in-details.tsx";

/**
 * Some texts here repeat facts that are decided elsewhere and must be changed along with them.
 * "Mono is the default" has to agree with DEFAULT_PALETTE, and the notes on what is saved per
 * device with what the pickers store. The Appearance description also names its rows in the order
 * in which they appear.
 */
export const AccountSettingsPage = () => (
  <SettingsFrame>
    <SettingsSection id="profile" title="Profile" description="How you appear in Zanquill.">
      <DisplayNameForm />
    </SettingsSection>
    <SettingsSection
      id="appearance"
      title="Appearance"
      description="How Zanquill looks: the layout and theme, the color scheme, then how dense tables are."
    >
      <SettingsRow
        stacked
        label="Layout and theme"
        description="The layout follows you to every device you sign in on. Both layouts have every feature."
      >
        <LayoutAndThemePicker />
      </SettingsRow>
      <SettingsRow
        stacked
        label="Color scheme"
        description="The colors of the app in both layouts and both themes, saved on this device. Mono is the default; Classic is the original look."
      >
        <ColorSchemePicker />
      </SettingsRow>
      <SettingsRow
        stacked
        label="Table density"
        description="Row height of tables on this device. Each table's View options can still change its own."
      >
        <DensityPicker />
      </SettingsRow>
    </SettingsSection>
    <SettingsSection id="account" title="Sign-in details" description="Who you're signed in as and where.">
      <SignInDetails />
    </SettingsSection>
    <SettingsSection id="notifications" title="Notifications">
      <SettingsRow label="Email, in-app and desktop" description="For you in this workspace.">
        <LinkButton href="/settings/notifications" variant="secondary" size="sm">
          Open notification settings
          <ArrowRight aria-hidden="true" />
        </LinkButton>
      </SettingsRow>
    </SettingsSection>
    <DeleteAccountSection />
  </SettingsFrame>
);
