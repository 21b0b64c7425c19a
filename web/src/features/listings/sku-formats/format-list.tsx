import { type ReactNode, useState } from "react";
import type { SkuTemplate } from "#core/api/records/listings.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { Muted } from "#ui/status/quiet-line.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { listingsMutations, useListingsMutation } from "../data/mutations.ts";
import { useListingPermissions } from "../data/permissions.ts";
import { Code } from "../parts/badges.tsx";
import { Note } from "../parts/notices.tsx";

interface ListProps {
  formats: readonly SkuTemplate[];
  onEdit: (format: SkuTemplate) => void;
}

function useFormatWrites(deleted: (name: string) => string) {
  return {
    makeDefault: useListingsMutation(listingsMutations.makeDefaultTemplate, {
      says: ({ name }) => `${name} is now the default.`,
    }),
    remove: useListingsMutation(listingsMutations.deleteTemplate, {
      fallback: "Couldn't delete the format",
      says: (_, { name }) => deleted(name),
    }),
  };
}

const Name = ({ format }: { format: SkuTemplate }) => (
  <span className="wrap-anywhere flex flex-wrap items-center gap-x-2 font-medium text-ink">
    {format.name}
    {format.is_default && <Badge variant="mark">Default</Badge>}
  </span>
);

interface ActionsProps {
  format: SkuTemplate;
  onEdit: ListProps["onEdit"];
  onMakeDefault: (format: SkuTemplate) => void;
  isBusy: boolean;
  /** The buttons for deleting the format. */
  children: ReactNode;
}

const Actions = ({ format, onEdit, onMakeDefault, isBusy, children }: ActionsProps) => (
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

const SleekFormats = ({ formats, onEdit }: ListProps) => (
  <ul className="text-copy">
    {formats.map((format) => (
      <FormatEntry key={format.id} format={format} onEdit={onEdit} />
    ))}
  </ul>
);

function FormatEntry({ format, onEdit }: Pick<ActionsProps, "format" | "onEdit">) {
  const { canSubmit } = useListingPermissions();
  const { makeDefault, remove } = useFormatWrites((name) => `Deleted ${name}.`);
  const [isAsking, setAsking] = useState(false);
  return (
    <li className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 border-rule border-t py-3 last:pb-0">
      <div className="grid min-w-0 gap-0.5">
        <Name format={format} />
        <Code className="text-ink-2">{format.pattern}</Code>
        <Note>
          Example {format.example ?? "unavailable"} · next number {formatInteger(format.next_seq)}
        </Note>
      </div>
      {canSubmit && (
        <Actions format={format} onEdit={onEdit} onMakeDefault={makeDefault.run} isBusy={makeDefault.pending}>
          {isAsking && (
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
          <Button size="sm" variant="ghost" disabled={remove.pending} onClick={() => setAsking(!isAsking)}>
            {isAsking ? "Keep" : "Delete"}
          </Button>
        </Actions>
      )}
    </li>
  );
}

function AuraFormats({ formats, onEdit }: ListProps) {
  const { canSubmit } = useListingPermissions();
  const { makeDefault, remove } = useFormatWrites((name) => `${name} deleted.`);
  const [armed, setArmed] = useState<string | null>(null);
  const disarm = () => setArmed(null);
  const press = (format: SkuTemplate) =>
    format.id === armed ? remove.run(format, { onSuccess: disarm, onError: disarm }) : setArmed(format.id);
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
              <Name format={format} />
            </TableCell>
            <TableCell className="min-w-36">
              <Code>{format.pattern}</Code>
            </TableCell>
            <TableCell className="min-w-28">
              {format.example ? <Code>{format.example}</Code> : <Muted>None yet</Muted>}
            </TableCell>
            <TableCell numeric>{format.next_seq}</TableCell>
            {canSubmit && (
              <TableCell>
                <Actions
                  format={format}
                  onEdit={onEdit}
                  onMakeDefault={makeDefault.run}
                  isBusy={makeDefault.pending}
                >
                  <Button
                    size="sm"
                    variant={format.id === armed ? "danger" : "ghost"}
                    disabled={remove.pending}
                    onClick={() => press(format)}
                  >
                    {format.id === armed ? "Confirm delete" : "Delete"}
                  </Button>
                </Actions>
              </TableCell>
            )}
          </TableRow>
        ))}
      </TableBody>
    </Table>
  );
}

export const FormatList = byLayout(SleekFormats, AuraFormats);
