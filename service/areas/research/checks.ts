/** The parts of an analysis that its checks are based on. */
import type { ProductAnalysis, ProductCheck } from "#core/api/records/research.ts";
import { getSizeTier } from "#service/world/fees.ts";
import type { Product } from "#service/world/world.ts";

type CheckInput = Pick<ProductAnalysis, "eligibility" | "offers" | "catalog" | "fees_error">;

const createCheck = (
  id: string,
  status: string,
  value: string,
  detail: string,
  link: string | null = null,
): ProductCheck => ({
  id,
  status,
  value,
  detail,
  link,
});

/**
 * Returns the checks in a fixed order, eligibility first. The multipack and fee checks are left
 * out when they don't apply, so the length of the list varies and callers should find a check by
 * its ID.
 */
export function buildChecks(
  product: Product,
  { eligibility, offers, catalog, fees_error }: CheckInput,
): ProductCheck[] {
  const tier = getSizeTier(product);
  // An unknown quantity counts as 1, so it adds no multipack check. A quantity of 3 gives
  // "3-pack".
  const packSize = catalog.package_quantity ?? 1;
  return [
    createEligibilityCheck(eligibility),
    product.hazmat
      ? createCheck(
          "dangerous_goods",
          "warn",
          "Storage regulated, Declared unknown",
          "supplier_declared_dg_hz_regulation",
        )
      : createCheck("hazmat", "ok", "No", "Amazon's catalog doesn't list it as dangerous goods."),
    createAmazonCheck(offers),
    tier === "Large bulky"
      ? createCheck(
          "size",
          "warn",
          tier,
          `At ${product.weight} lb, it has the fulfillment fees of a bulky item.`,
        )
      : createCheck(
          "size",
          "ok",
          tier,
          `It weighs ${product.weight} lb packed, so it has the fees of a standard-size item.`,
        ),
    ...(packSize > 1
      ? [
          createCheck(
            "multipack",
            "info",
            `${packSize}-pack`,
            `One unit is a pack of ${packSize}. Enter the cost of the whole pack.`,
          ),
        ]
      : []),
    ...(fees_error ? [createCheck("fees", "warn", "Unavailable", fees_error)] : []),
  ];
}

function createEligibilityCheck({ status, reasons = [] }: CheckInput["eligibility"]): ProductCheck {
  const detail = reasons.map(({ message }) => message).join(" ");
  // Takes the first approval link among all reasons. If there is none, `link` is undefined, and
  // the default parameter of `createCheck` turns it into null.
  const [link] = reasons.flatMap(({ approval_links = [] }) => approval_links);
  if (status === "eligible") return createCheck("eligibility", "ok", "Eligible", detail);
  // Covers each status other than "eligible" and "restricted", so a status added later reads as
  // not checked rather than as a restriction.
  if (status !== "restricted") return createCheck("eligibility", "unknown", "Not checked", detail);
  return createCheck("eligibility", "bad", link ? "Approval required" : "Restricted", detail, link);
}

function createAmazonCheck(offers: CheckInput["offers"]): ProductCheck {
  // Null means that the offers couldn't be read, which is different from offers without Amazon
  // among them. Reporting "No" here would claim something nobody checked.
  if (!offers)
    return createCheck("amazon_on_listing", "unknown", "Unknown", "Amazon didn't return any offers.");
  return offers.amazon_is_seller
    ? createCheck("amazon_on_listing", "warn", "Yes", "Amazon usually holds the Buy Box when it sells.")
    : createCheck(
        "amazon_on_listing",
        "ok",
        "No",
        "Amazon had no offer of its own at the time of the analysis.",
      );
}
