/*
 * Connects an integration in two requests. The first stores a random code with the provider, user
 * and workspace, and returns a consent URL that contains the code. The second brings the code back
 * and connects the integration only if all three still match. Amazon then goes on to its own
 * checks, while another provider is just added to the linked accounts. The pending codes belong to
 * the service and not to a workspace, so a code that turns up in the wrong workspace is still
 * recognised.
 */
import { randomBytes } from "node:crypto";
import { z } from "zod";
import type { AuthorizeLink, IntegrationCompletion } from "#core/api/records/integrations.ts";
import { notify } from "#service/areas/notifications/notify.ts";
import { assertRequirements } from "#service/kernel/access.ts";
import { MINUTE } from "#service/kernel/clock.ts";
import { rejectRequest } from "#service/kernel/refusal.ts";
import { get, post } from "#service/kernel/route.ts";
import type { Service } from "#service/kernel/service.ts";
import { defineCache } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { connectAmazon } from "./amazon.ts";
import { getLinkedAccounts, OAUTH_PROVIDERS, requireIntegration } from "./connections.ts";
import { buildConsentUrl } from "./consent.ts";

interface PendingLink {
  provider: string;
  userId: string;
  workspaceId: string;
  expiresAt: number;
}

/** The authorizations that users have started, by code. The codes are secret, so they are never saved. */
const getPendingLinks = defineCache((_: Service) => new Map<string, PendingLink>());

/**
 * The codes are 24 random bytes in base64url, which makes 32 characters of exactly this alphabet.
 */
const completionSchema = z.object({ link_code: z.string().regex(/^[\w-]{16,128}$/) });

function assertCanConnect(workspace: Workspace, provider: string): void {
  if (!OAUTH_PROVIDERS.includes(provider)) rejectRequest(404, "This integration doesn't need authorization.");
  if (provider === "amazon_spapi") assertRequirements(workspace, "real");
}

/**
 * Informs the person who started the link, in the workspace where it was started, and not the one
 * who opened it.
 */
function notifyLinkCancelled({ workspaces }: Service, { workspaceId, userId }: PendingLink): void {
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
      assertCanConnect(workspace, provider);
      const code = randomBytes(24).toString("base64url");
      getPendingLinks(service).set(code, {
        provider,
        userId: user.id,
        workspaceId: workspace.id,
        expiresAt: now + 10 * MINUTE,
      });
      return { authorize_url: buildConsentUrl(provider, code) };
    },
  ),
  post(
    "/integrations/:provider/complete",
    { permission: "team.connections", audit: "integration.connect" },
    ({
      service,
      workspace,
      user,
      now,
      parseBody,
      addAuditDetails,
      params: { provider },
    }): IntegrationCompletion => {
      const code = parseBody(completionSchema).link_code;
      const link = getPendingLinks(service).get(code);
      // Remove the code before any check, so that a refused attempt uses it up as well.
      getPendingLinks(service).delete(code);
      // An unknown or used code gives undefined, which can't equal the provider, so `link` is
      // known to exist from here on.
      if (link?.provider !== provider || link.expiresAt < now)
        rejectRequest(400, "This link has expired or has already been used.");
      if (link.userId !== user.id || link.workspaceId !== workspace.id) {
        // Has to come first, because `rejectRequest` ends the request.
        notifyLinkCancelled(service, link);
        rejectRequest(403, "Another person or workspace started this link.");
      }

      addAuditDetails({ target: requireIntegration(workspace, provider).name });
      if (provider === "amazon_spapi") return { activation: connectAmazon(workspace, now) };
      getLinkedAccounts(workspace).add(provider);
      return { activation: "none" };
    },
  ),
];
