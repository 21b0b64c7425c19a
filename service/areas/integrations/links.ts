import { randomBytes } from "node:crypto";
import { z } from "zod";
import type { AuthorizeLink, IntegrationCompletion } from "#core/api/records/integrations.ts";
import { notify } from "#service/areas/notifications/notify.ts";
import { need } from "#service/kernel/access.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { refuse } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import type { Service } from "#service/kernel/service.ts";
import { derivedOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { connectAmazon } from "./amazon.ts";
import { integration, linkedAccounts, PROVIDERS } from "./connections.ts";
import { consentAddress } from "./consent.ts";

interface Link {
  provider: string;
  userId: string;
  workspaceId: string;
  until: number;
}

/** The authorizations that users have started, by code. The codes are secret, so they are never saved. */
const links = derivedOf((_: Service) => new Map<string, Link>());

const completion = z.object({ link_code: z.string().regex(/^[\w-]{16,128}$/) });

function checkProvider(workspace: Workspace, provider: string): void {
  if (!PROVIDERS.includes(provider)) refuse(404, "This integration doesn't need authorization.");
  if (provider === "amazon_spapi") need(workspace, "real");
}

function tellOfCancelled({ workspaces }: Service, { workspaceId, userId }: Link): void {
  const workspace = workspaces.get(workspaceId);
  if (!workspace) return;
  notify(workspace, {
    plane: "amazon",
    to: [userId],
    category: "security",
    severity: "warning",
    title: "An authorization link was cancelled",
    body: "It was opened by another person or in another workspace. Start the connection again.",
    link: "/integrations",
  });
}

export const linkRoutes = [
  get(
    "/integrations/:provider/authorize",
    "team.connections",
    ({ service, workspace, user, now, params: { provider } }): AuthorizeLink => {
      checkProvider(workspace, provider);
      const code = randomBytes(24).toString("base64url");
      links(service).set(code, {
        provider,
        userId: user.id,
        workspaceId: workspace.id,
        until: now + 10 * MINUTE,
      });
      return { authorize_url: consentAddress(provider, code) };
    },
  ),
  post(
    "/integrations/:provider/complete",
    { right: "team.connections", audit: "integration.connect" },
    ({ service, workspace, user, now, body, note, params: { provider } }): IntegrationCompletion => {
      const code = body(completion).link_code;
      const link = links(service).get(code);
      links(service).delete(code);
      if (link?.provider !== provider || link.until < now)
        refuse(400, "This link has expired or has already been used.");
      if (link.userId !== user.id || link.workspaceId !== workspace.id) {
        tellOfCancelled(service, link);
        refuse(403, "Another person or workspace started this link.");
      }

      note({ target: integration(workspace, provider).name });
      if (provider === "amazon_spapi") return { activation: connectAmazon(workspace, now) };
      linkedAccounts(workspace).add(provider);
      return { activation: "none" };
    },
  ),
];
