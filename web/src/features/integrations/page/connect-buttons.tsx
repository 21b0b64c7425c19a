/*
 * Renders the buttons that connect and disconnect an integration. Both first check whether the
 * action applies to the integration and then whether the user is an admin, so a user without the
 * right sees a note just where a button would have been. Connecting hands the integration's URL to
 * a shared hook, while disconnecting asks for confirmation and then revokes the credentials.
 */
import { Plug, Unplug } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { Integration } from "#core/api/records/integrations.ts";
import { Button } from "#ui/controls/button.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { useConnectIntegration } from "../use-connect-integration.ts";
import { integrationPlane, isConnected, isDisconnectable } from "./integration-list.ts";
import { OwnerOrAdminNote, useIsWorkspaceAdmin } from "./owner-or-admin.tsx";

/**
 * Integrations without an entry get the label "Connect".
 */
const INTEGRATION_CONNECT_LABELS: Partial<Record<string, string>> = {
  amazon_spapi: "Sign in with Amazon",
  google_sheets: "Connect Google account",
};

/**
 * The queries to refetch after connecting or disconnecting an integration. The user's record is one of them, because it
 * contains the workspace's data mode.
 */
export const CONNECTION_QUERY_KEYS = [qk.integrations, qk.me, qk.marketplaces];

export function ConnectButton({ integration }: { integration: Integration }) {
  const { key, name, connect_url } = integration;
  const isAdmin = useIsWorkspaceAdmin();
  const connect = useConnectIntegration();
  // This comes before the admin check, so nobody sees a note about an action that isn't available.
  // The hooks stay above both returns, because React needs them to run in the same order on every
  // render.
  if (!connect_url || isConnected(integration)) return null;
  if (!isAdmin) return <OwnerOrAdminNote action={`connect ${name}`} />;
  return (
    <Button
      size="sm"
      variant={integrationPlane(key) ?? "primary"}
      disabled={connect.pending}
      onClick={() => connect.run(connect_url)}
    >
      <Plug aria-hidden="true" />
      {connect.pending ? "Opening…" : (INTEGRATION_CONNECT_LABELS[key] ?? "Connect")}
    </Button>
  );
}

export function DisconnectButton({ integration }: { integration: Integration }) {
  const { key, name } = integration;
  const isAdmin = useIsWorkspaceAdmin();
  // The keys cover more than the list of integrations, since disconnecting can also change the
  // user's record and the marketplaces.
  const disconnect = useWrite({
    send: () => endpoints.revokeIntegration(key),
    invalidates: CONNECTION_QUERY_KEYS,
    successMessage: `${name} disconnected and its stored credentials deleted.`,
    errorMessage: "Couldn't disconnect",
  });
  if (!isDisconnectable(integration)) return null;
  if (!isAdmin) return <OwnerOrAdminNote action={`disconnect ${name}`} />;
  // The confirm handler returns a promise that resolves even if the request fails. The `catch`
  // prevents an unhandled rejection; the failure text is the `errorMessage` above.
  return (
    <ConfirmDialog
      trigger={
        <Button size="sm" variant="quiet" className="justify-self-start">
          <Unplug aria-hidden="true" />
          Disconnect
        </Button>
      }
      title={`Disconnect ${name}?`}
      description={
        <>
          Zanquill deletes the stored credentials at once, and data from this source stops refreshing.
          {key === "amazon_spapi" &&
            " Also remove the app authorization in Seller Central → Manage Your Apps."}
        </>
      }
      confirmLabel="Disconnect"
      onConfirm={() => disconnect.runAsync().catch(() => {})}
    />
  );
}
