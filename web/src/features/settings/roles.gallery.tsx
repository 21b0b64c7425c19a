/*
 * Puts the table of role rights into the gallery, seen as an analyst.
 */
import { RoleCapabilityTable } from "./role-capability-table.tsx";

const Demo = () => <RoleCapabilityTable currentRole="analyst" />;

export default { title: "Roles", order: 230, Demo };
