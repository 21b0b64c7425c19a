import { screen } from "@testing-library/react";
import type { ShipmentList, ShipmentPlan } from "#core/api/records/shipments.ts";
import { type Opening, openPage } from "./open-page.tsx";

/** Opens one of the sample shipment plans by its name. */
export async function openPlan(name: string, query = "", opening: Opening = {}) {
  const page = await openPage("/settings/about", opening);
  const { plans } = await page.ask<ShipmentList>(`GET /shipments?q=${name}`);
  const path = `/shipments/${plans[0]?.id}`;
  const stored = () => page.ask<ShipmentPlan>(`GET ${path}`);
  const plan = await stored();
  await page.go(path + query);
  return Object.assign(page, { path, plan, stored });
}

export const field = (label: string | RegExp) => screen.getByLabelText<HTMLInputElement>(label);
