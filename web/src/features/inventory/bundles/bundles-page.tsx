/*
 * Renders the bundle list page from the shared inventory overview, with one editor for both new
 * and existing bundles. The overview supplies the bundles for the table and the stock rows for the
 * editor, while saving and deleting go through the mutations object that the page also hands to
 * its header. The editor state drives the dialog: null is closed, an empty object starts a new
 * bundle, and an object with a bundle edits that one.
 */
import { Plus } from "lucide-react";
import { useMemo, useState } from "react";
import type { Bundle } from "#core/api/records/inventory.ts";
import { Button, type ButtonProps } from "#ui/controls/button.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { DataTable } from "#ui/table/data-table.tsx";
import { NO_ROWS } from "../data/rows.ts";
import { useInventoryMutations, useInventoryOverview } from "../data/use-inventory.ts";
import { InventoryFrameHeader } from "../parts/inventory-frame.tsx";
import { bundleColumns } from "./bundle-columns.tsx";
import { BundleEditor } from "./bundle-editor.tsx";

export function BundlesPage() {
  const { data: overview, error, refetch } = useInventoryOverview();
  const mutations = useInventoryMutations();
  /** Each opening gets a new object, so a slow save can't close an editor that was opened later. */
  const [editor, setEditor] = useState<{ bundle?: Bundle } | null>(null);
  // Taken out of the mutation so that the memo below can depend on the function and the flag
  // themselves.
  const { run: remove, pending: isRemoving } = mutations.deleteBundle;
  // The columns hold the delete handler and its pending flag, so they must be rebuilt when either
  // changes. The state setter is stable in React and needs no entry in the list.
  const columns = useMemo(
    () => bundleColumns((bundle) => setEditor({ bundle }), remove, isRemoving),
    [remove, isRemoving],
  );

  // Shared by the page header and the empty table, which differ only in button style. The click
  // handler comes after the spread, so passed props can't replace it.
  const renderNewButton = (buttonProps: ButtonProps) => (
    <Button {...buttonProps} onClick={() => setEditor({})}>
      <Plus aria-hidden="true" />
      New bundle
    </Button>
  );

  // An error replaces the table only while there is no overview at all. If a later refetch fails,
  // the bundles loaded earlier stay on screen.
  return (
    <InventoryFrameHeader
      title="Bundles"
      about="Bundle SKUs built from your own SKUs: what each costs from its parts and how many you can build from the stock you hold."
      overview={overview}
      mutations={mutations}
      pageActions={renderNewButton({ variant: "primary" })}
    >
      {!overview && error ? (
        <ErrorState dataName="your bundles" error={error} onRetry={refetch} />
      ) : (
        <section aria-label="Bundles">
          <DataTable
            id="inventory.bundles"
            caption="Bundles with their parts, cost and buildable units"
            noun="bundle"
            rows={overview?.bundles ?? []}
            rowKey={({ id }) => id}
            rowLabel={({ bundle_sku }) => bundle_sku}
            columns={columns}
            defaultSort={{ id: "bundle", dir: "asc" }}
            naturalOrder
            loading={!overview}
            onRowOpen={(bundle) => setEditor({ bundle })}
            empty={{
              firstRun: (
                <EmptyState
                  title="No bundles yet"
                  actions={renderNewButton({ variant: "secondary", size: "sm" })}
                >
                  Put a bundle SKU together from the SKUs you already stock, for example a two-pack or a gift
                  set, to see its cost and how many you can make.
                </EmptyState>
              ),
            }}
          />
        </section>
      )}
      {editor && (
        <BundleEditor
          bundle={editor.bundle}
          rows={overview?.rows ?? NO_ROWS}
          save={mutations.saveBundle}
          onClose={() => setEditor((current) => (current === editor ? null : current))}
        />
      )}
    </InventoryFrameHeader>
  );
}
