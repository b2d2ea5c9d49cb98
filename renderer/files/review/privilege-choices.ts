/** Whether a document is privileged and who wrote it: the choices, in the order of every menu. */
export const PRIVILEGE_OPTIONS = [
  { value: "none", label: "Not privileged" },
  { value: "maybe", label: "Maybe privileged" },
  { value: "attorney_client", label: "Attorney–client" },
  { value: "work_product", label: "Work product (privileged)" },
] as const;

export type PrivilegeFlag = (typeof PRIVILEGE_OPTIONS)[number]["value"];

export const PROVENANCE_OPTIONS = [
  { value: "received", label: "Received (evidence)" },
  { value: "firm_work_product", label: "Firm work product" },
  { value: "court_filing", label: "Court filing" },
  { value: "tolvo_generated", label: "Tolvo-generated" },
] as const;

export type Provenance = (typeof PROVENANCE_OPTIONS)[number]["value"];

/** Papers that the firm or a court wrote are filed apart from the evidence. */
export const isAuthored = (provenance: string | undefined): boolean =>
  provenance === "firm_work_product" || provenance === "court_filing";
