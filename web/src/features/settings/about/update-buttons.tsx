/*
 * Offers the update actions that fit the updater's current state, and asks first if a restart
 * would interrupt work. The buttons keep no state: a click calls the updater, and the state that
 * comes back decides which buttons show next. While isBusy is set, checking, downloading and the
 * unconfirmed restart are disabled, but opening a download link or page is not.
 */
import { Download, ExternalLink, RefreshCw, RotateCw } from "lucide-react";
import type { UpdateState } from "#shared/ipc.ts";
import { Button } from "#ui/controls/button.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import type { Updater } from "./use-updater-state.ts";

/**
 * The updater is handed down instead of calling useUpdaterState again, because a second call would
 * have its own state, subscription and busy count.
 */
export interface UpdateProps {
  state: UpdateState;
  updater: Updater;
}

export function UpdateButtons({ state, updater }: UpdateProps) {
  const { status, latestVersion, canDownload } = state;
  // After an error, a known version can be downloaded again: with latestVersion "1.4.0" both Retry
  // and Download 1.4.0 appear, without a version just Retry, which checks again.
  const isOffered = status === "available" || (status === "error" && Boolean(latestVersion));
  return (
    <div className="flex flex-wrap justify-end gap-2">
      <Button
        size="sm"
        variant="quiet"
        disabled={updater.isBusy || ["disabled", "checking", "downloading"].includes(status)}
        onClick={updater.check}
      >
        <RefreshCw
          aria-hidden="true"
          className={status === "checking" ? "motion-safe:animate-spin" : undefined}
        />
        {status === "error" ? "Retry" : "Check for updates"}
      </Button>
      {canDownload && isOffered && (
        <Button size="sm" variant="primary" disabled={updater.isBusy} onClick={updater.download}>
          <Download aria-hidden="true" />
          Download {latestVersion}
        </Button>
      )}
      {status === "downloaded" && state.canInstall && <RestartButton state={state} updater={updater} />}
      {!canDownload && state.manualDownloadAvailable && (
        <Button size="sm" variant="quiet" onClick={updater.openDownload}>
          <Download aria-hidden="true" />
          Download installer
        </Button>
      )}
      {status === "disabled" && (
        <Button size="sm" variant="quiet" onClick={updater.openDownloadPage}>
          <ExternalLink aria-hidden="true" />
          Open the download page
        </Button>
      )}
    </div>
  );
}

function RestartButton({ state: { busyReason }, updater: { isBusy, restart } }: UpdateProps) {
  const label = (
    <>
      <RotateCw aria-hidden="true" />
      Restart to update
    </>
  );
  // The reason comes from the last known state, and a task may have started since. With force
  // false the install can still be refused as busy, which ends in a warning toast.
  if (!busyReason) {
    return (
      <Button size="sm" variant="primary" disabled={isBusy} onClick={() => restart({ force: false })}>
        {label}
      </Button>
    );
  }
  // The user has read what gets interrupted, so confirming passes force true.
  return (
    <ConfirmDialog
      trigger={
        <Button size="sm" variant="primary">
          {label}
        </Button>
      }
      title="Restart now?"
      description={`${busyReason} Restarting now interrupts it. Or restart later: the update installs when you quit.`}
      confirmLabel="Restart anyway"
      onConfirm={() => restart({ force: true })}
    />
  );
}
