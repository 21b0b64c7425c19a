/*
 * Opens a sample plan by its name, starting from another page because the plan's address needs an
 * ID from the service.
 */
import { screen } from "@testing-library/react";
import type { ShipmentList, ShipmentPlan } from "#core/api/records/shipments.ts";
import { openPage, type PageOptions } from "./open-page.tsx";

/** Opens one of the sample shipment plans by its name. */
export async function openPlan(name: string, query = "", options: PageOptions = {}) {
  const page = await openPage("/settings/about", options);
  const { plans } = await page.callService<ShipmentList>(`GET /shipments?q=${name}`);
  const path = `/shipments/${plans[0]?.id}`;
  const fetchPlan = () => page.callService<ShipmentPlan>(`GET ${path}`);
  // Holds the plan as it was before its page opened; tests call `fetchPlan` to see later changes.
  const plan = await fetchPlan();
  await page.go(path + query);
  return Object.assign(page, { path, plan, fetchPlan });
}

export const getField = (label: string | RegExp) => screen.getByLabelText<HTMLInputElement>(label);
