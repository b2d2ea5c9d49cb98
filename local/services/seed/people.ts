import type { Person } from "../web/sign-ins";

/** The people of the example firm who can sign in. Their ids are what the backend knows them by. */
export const seededPeople = [
  {
    name: "owner",
    id: "user_LOCALOWNER",
    email: "owner@firm.example",
    firstName: "Eleanor",
    lastName: "Whitcombe",
    title: "Managing partner",
    barNumber: "384112",
  },
  {
    name: "attorney",
    id: "user_LOCALATTORNEY",
    email: "attorney@firm.example",
    firstName: "Daniel",
    lastName: "Okafor",
    title: "Partner",
    barNumber: "1017365",
  },
  {
    name: "second",
    id: "user_LOCALSECOND",
    email: "second@firm.example",
    firstName: "Priya",
    lastName: "Raman",
    title: "Associate",
    barNumber: "1729048",
  },
  {
    name: "paralegal",
    id: "user_LOCALPARALEGAL",
    email: "paralegal@firm.example",
    firstName: "Marcus",
    lastName: "Bell",
    title: "Paralegal",
  },
  {
    name: "guest",
    id: "user_LOCALGUEST",
    email: "guest@firm.example",
    firstName: "Sofia",
    lastName: "Lindqvist",
    title: "Client",
  },
  {
    name: "support",
    id: "user_LOCALSUPPORT",
    email: "support@firm.example",
    firstName: "Ines",
    lastName: "Carver",
    title: "Tolvo support",
    role: "staff",
  },
] as const satisfies (Person & { name: string; barNumber?: string; role?: "staff" })[];
