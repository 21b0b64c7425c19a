/** The parts of an analysis that its checks are based on. */
import type { ProductAnalysis, ProductCheck } from "#core/api/records/research.ts";
import { sizeTierOf } from "#service/world/fees.ts";
import type { Product } from "#service/world/world.ts";

type Found = Pick<ProductAnalysis, "eligibility" | "offers" | "catalog" | "fees_error">;

const check = (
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

export function checksOf(
  product: Product,
  { eligibility, offers, catalog, fees_error }: Found,
): ProductCheck[] {
  const tier = sizeTierOf(product);
  const pack = catalog.package_quantity ?? 1;
  return [
    eligibilityCheck(eligibility),
    product.hazmat
      ? check(
          "dangerous_goods",
          "warn",
          "Storage regulated, Declared unknown",
          "supplier_declared_dg_hz_regulation",
        )
      : check("hazmat", "ok", "No", "Amazon's catalog doesn't list it as dangerous goods."),
    amazonCheck(offers),
    tier === "Large bulky"
      ? check("size", "warn", tier, `At ${product.weight} lb, it has the fulfillment fees of a bulky item.`)
      : check(
          "size",
          "ok",
          tier,
          `It weighs ${product.weight} lb packed, so it has the fees of a standard-size item.`,
        ),
    ...(pack > 1
      ? [
          check(
            "multipack",
            "info",
            `${pack}-pack`,
            `One unit is a pack of ${pack}. Enter the cost of the whole pack.`,
          ),
        ]
      : []),
    ...(fees_error ? [check("fees", "warn", "Unavailable", fees_error)] : []),
  ];
}

function eligibilityCheck({ status, reasons = [] }: Found["eligibility"]): ProductCheck {
  const detail = reasons.map(({ message }) => message).join(" ");
  const link = reasons.flatMap(({ approval_links = [] }) => approval_links)[0];
  if (status === "eligible") return check("eligibility", "ok", "Eligible", detail);
  if (status !== "restricted") return check("eligibility", "unknown", "Not checked", detail);
  return check("eligibility", "bad", link ? "Approval required" : "Restricted", detail, link);
}

function amazonCheck(offers: Found["offers"]): ProductCheck {
  if (!offers) return check("amazon_on_listing", "unknown", "Unknown", "Amazon didn't return any offers.");
  return offers.amazon_is_seller
    ? check("amazon_on_listing", "warn", "Yes", "Amazon usually holds the Buy Box when it sells.")
    : check("amazon_on_listing", "ok", "No", "Amazon had no offer of its own at the time of the analysis.");
}
