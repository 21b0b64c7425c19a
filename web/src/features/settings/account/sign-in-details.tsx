/*
 * Shows the signed-in user's account record as a read-only list of labelled values. The record
 * comes from the auth context and the name from a separate hook, so the name can be unset while
 * the rest is present. Until there is a record, a three-row placeholder takes the place of the
 * list.
 */
import type { MeRecord } from "#core/api/records/account.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { useDisplayName } from "#core/session/use-display-name.ts";
import { capitalize } from "#shared/format.ts";
import { KeyValueList, KeyValueRow } from "#ui/display/key-value.tsx";
import { UserRecordPlaceholder } from "../user-record-placeholder.tsx";

/**
 * A mode without an entry in this table falls back to the raw `data_mode` value, so the row still
 * shows something. A null `data_mode_detail` leaves the text after "Connecting to Amazon:" blank.
 */
const describeDataMode = ({ data_mode, data_mode_detail }: MeRecord) =>
  ({
    demo: "Demo Workspace: sample data only",
    live: "Live Amazon data",
    connecting: `Connecting to Amazon: ${data_mode_detail ?? ""}`,
    setup: "Amazon not connected",
  })[data_mode] ?? data_mode;

export function SignInDetails() {
  const { me } = useAuth();
  const { name } = useDisplayName();
  if (!me) return <UserRecordPlaceholder dataName="your sign-in details" rows={3} />;
  return (
    <KeyValueList className="wrap-anywhere">
      <KeyValueRow label="Name">{name ?? "Not set"}</KeyValueRow>
      <KeyValueRow label="Email">{me.email}</KeyValueRow>
      <KeyValueRow label="Organization">{me.organization_name || "Not set"}</KeyValueRow>
      <KeyValueRow label="Role">{capitalize(me.role)}</KeyValueRow>
      <KeyValueRow label="Sign-in method">
        {me.auth_mode === "dev" ? "Demo sign-in (development)" : me.auth_mode.toUpperCase()}
      </KeyValueRow>
      <KeyValueRow label="Environment">{me.app_env}</KeyValueRow>
      <KeyValueRow label="Data">{describeDataMode(me)}</KeyValueRow>
    </KeyValueList>
  );
}
