/*
 * Lists the saved SKU formats, as list entries in one layout and as a table in aura, with buttons
 * to edit, delete or make a format the default. Both views get their mutations from the same hook
 * and their buttons from the same component, but each has its own way of confirming a delete.
 * Editing is handed to the parent through `onEdit`, while the other two actions call the service
 * from here. Users who can't submit see the formats without any buttons.
 */
import { type ReactNode, useState } from "react";
import type { SkuTemplate } from "#core/api/records/listings.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { listingsMutations, useListingsMutation } from "../data/mutations.ts";
import { useListingPermissions } from "../data/permissions.ts";
import { Code } from "../parts/badges.tsx";
import { Note } from "../parts/notices.tsx";

interface ListProps {
  formats: readonly SkuTemplate[];
  onEdit: (format: SkuTemplate) => void;
}

/**
 * The caller decides how far a pending flag reaches. The list calls this hook in each entry, while
 * the table calls it once and shares the result between its rows. The delete message is a
 * parameter because the two layouts word it differently.
 */
function useFormatMutations(getDeletedMessage: (name: string) => string) {
  return {
    makeDefault: useListingsMutation(listingsMutations.makeDefaultTemplate, {
      successMessage: ({ name }) => `${name} is now the default.`,
    }),
    remove: useListingsMutation(listingsMutations.deleteTemplate, {
      fallbackMessage: "Couldn't delete the format",
      // The name is taken from the second argument here, not from the first as in `makeDefault`.
      successMessage: (_, { name }) => getDeletedMessage(name),
    }),
  };
}

const FormatName = ({ format }: { format: SkuTemplate }) => (
  <span className="wrap-anywhere flex flex-wrap items-center gap-x-2 font-medium text-ink">
    {format.name}
    {format.is_default && <Badge variant="mark">Default</Badge>}
  </span>
);

interface ActionsProps {
  format: SkuTemplate;
  onEdit: ListProps["onEdit"];
  onMakeDefault: (format: SkuTemplate) => void;
  /**
   * Disables "Make default" while such a request is running. It has no effect on "Edit" or on the
   * delete buttons, which use the pending flag of their own mutation.
   */
  isBusy: boolean;
  /** The buttons for deleting the format. */
  children: ReactNode;
}

/**
 * Leaves out "Make default" for the format that already is the default. The delete buttons come in
 * as children, because one layout confirms with a second button and the other with a second click
 * on the same button.
 */
const FormatActions = ({ format, onEdit, onMakeDefault, isBusy, children }: ActionsProps) => (
  <div className="ml-auto flex justify-end gap-1 aura:gap-0 aura:min-w-28 aura:@max-2xl/table:flex-wrap">
    {!format.is_default && (
      <Button size="sm" variant="ghost" disabled={isBusy} onClick={() => onMakeDefault(format)}>
        Make default
      </Button>
    )}
    <Button size="sm" variant="ghost" onClick={() => onEdit(format)}>
      Edit
    </Button>
    {children}
  </div>
);

const SleekFormatList = ({ formats, onEdit }: ListProps) => (
  <ul className="text-copy">
    {formats.map((format) => (
      <FormatEntry key={format.id} format={format} onEdit={onEdit} />
    ))}
  </ul>
);

/**
 * Keeps its own mutations and confirmation state, so a running request disables buttons in this
 * entry alone, and several entries can ask for confirmation at once.
 */
function FormatEntry({ format, onEdit }: Pick<ActionsProps, "format" | "onEdit">) {
  const { canSubmit } = useListingPermissions();
  const { makeDefault, remove } = useFormatMutations((name) => `Deleted ${name}.`);
  // The first click on "Delete" adds a "Delete {name}" button and turns the clicked one into
  // "Keep", which takes the question back. Nothing here resets the state after a request, so if
  // deleting fails, the user can try again straight away.
  const [isConfirming, setConfirming] = useState(false);
  return (
    <li className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 border-rule border-t py-3 last:pb-0">
      <div className="grid min-w-0 gap-0.5">
        <FormatName format={format} />
        <Code className="text-ink-2">{format.pattern}</Code>
        <Note>
          Example {format.example ?? "unavailable"} · next number {formatInteger(format.next_seq)}
        </Note>
      </div>
      {canSubmit && (
        <FormatActions
          format={format}
          onEdit={onEdit}
          onMakeDefault={makeDefault.run}
          isBusy={makeDefault.pending}
        >
          {isConfirming && (
            <Button
              size="sm"
              variant="danger"
              disabled={remove.pending}
              loading={remove.pending}
              onClick={() => remove.run(format)}
            >
              Delete {format.name}
            </Button>
          )}
          <Button
            size="sm"
            variant="ghost"
            disabled={remove.pending}
            onClick={() => setConfirming(!isConfirming)}
          >
            {isConfirming ? "Keep" : "Delete"}
          </Button>
        </FormatActions>
      )}
    </li>
  );
}

/**
 * Shares one pair of mutations between the rows, so while one format is being deleted, the delete
 * buttons of the other rows are disabled too. The header and the rows both check `canSubmit`,
 * which keeps their number of columns equal.
 */
function AuraFormatTable({ formats, onEdit }: ListProps) {
  const { canSubmit } = useListingPermissions();
  const { makeDefault, remove } = useFormatMutations((name) => `${name} deleted.`);
  // Holds a single id, so at most one row asks for confirmation. Clicking "Delete" on A and then
  // on B moves the question to B, and A's button reads "Delete" again.
  const [confirmingId, setConfirmingId] = useState<string | null>(null);
  const stopConfirming = () => setConfirmingId(null);
  // The first click on a row stores its id, and a second click on the same row sends the request.
  // The question is cleared after success and after failure, so another attempt at deleting needs
  // two clicks again.
  const confirmOrDelete = (format: SkuTemplate) =>
    format.id === confirmingId
      ? remove.run(format, { onSuccess: stopConfirming, onError: stopConfirming })
      : setConfirmingId(format.id);
  return (
    <Table aria-label="SKU formats" resizableColumns={false}>
      <TableHeader>
        <TableRow>
          <TableHead>Name</TableHead>
          <TableHead>Pattern</TableHead>
          <TableHead>Example</TableHead>
          <TableHead numeric>Next number</TableHead>
          {canSubmit && (
            <TableHead>
              <span className="sr-only">Actions</span>
            </TableHead>
          )}
        </TableRow>
      </TableHeader>
      <TableBody>
        {formats.map((format) => (
          <TableRow key={format.id} className="*:whitespace-normal">
            <TableCell className="min-w-28">
              <FormatName format={format} />
            </TableCell>
            <TableCell className="min-w-36">
              <Code>{format.pattern}</Code>
            </TableCell>
            <TableCell className="min-w-28">
              {format.example ? <Code>{format.example}</Code> : <MutedText>None yet</MutedText>}
            </TableCell>
            <TableCell numeric>{format.next_seq}</TableCell>
            {canSubmit && (
              <TableCell>
                <FormatActions
                  format={format}
                  onEdit={onEdit}
                  onMakeDefault={makeDefault.run}
                  isBusy={makeDefault.pending}
                >
                  <Button
                    size="sm"
                    variant={format.id === confirmingId ? "danger" : "ghost"}
                    disabled={remove.pending}
                    onClick={() => confirmOrDelete(format)}
                  >
                    {format.id === confirmingId ? "Confirm delete" : "Delete"}
                  </Button>
                </FormatActions>
              </TableCell>
            )}
          </TableRow>
        ))}
      </TableBody>
    </Table>
  );
}

export const FormatList = byLayout(SleekFormatList, AuraFormatTable);
