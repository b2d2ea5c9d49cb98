/*
 * Takes the project as the official tool would deploy it, loads the modules with a made-up
 * environment and starts a backend on them. One user then founds a firm, adds a client, opens a
 * matter and asks for an upload address. Each step needs ids from the steps before, so their order
 * is fixed.
 */
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";
import { api } from "../../../backend/_generated/api";
import { readFunctions } from "./functions";
import type { SchemaSource } from "./schema";
import { loadPush, receivePush } from "./testing/deployment";
import { callOnce, start, tokenFor } from "./testing/start";

const project = fileURLToPath(new URL("../../..", import.meta.url));
/**
 * The addresses reappear in the expectations below, which shows that the modules took them from
 * here.
 */
const env = {
  TOLVO_GATEWAY_URL: "https://gateway.firm.example",
  TOLVO_GATEWAY_KEY: "key",
  TOLVO_WEB_URL: "https://law.firm.example",
  TOLVO_READER_URL: "https://reader.firm.example",
  TOLVO_STORAGE_URL: "https://papers.s3.eu-west-1.amazonaws.com",
  TOLVO_STORAGE_KEY_ID: "id",
  TOLVO_STORAGE_SECRET: "secret",
  TOLVO_STORAGE_REGION: "eu-west-1",
  TOLVO_SIGN_IN_ISSUER: "https://sign-in.firm.example",
  TOLVO_SIGN_IN_KEYS_URL: "https://sign-in.firm.example/keys",
};

test("what the official tool deploys runs without Node and finds its services in the environment", async () => {
  const modules = await loadPush(await receivePush(project), env);
  expect(modules["auth.config.js"]).toMatchObject({ default: { providers: [{ issuer: env.TOLVO_SIGN_IN_ISSUER }] } });
  expect(readFunctions(modules).size).toBeGreaterThan(500);

  const { default: schema } = modules["schema.js"] as { default: SchemaSource };
  const backend = await start({
    modules,
    schema,
    // Stands in for the real check, which would need the sign-in service's keys: the whole token
    // text becomes the subject.
    verifyToken: async (subject) => ({ subject, email: "a@firm.example" }),
  });
  const owner = callOnce(backend, tokenFor("owner"));
  await owner.action(api.usersNode.syncFromWorkos, {});
  await owner.mutation(api.organizations.found, { name: "Whitcombe & Okafor", edition: "firm" });
  // The list can also hold a personal organization, which is not the one just founded.
  const organizationId = (await owner.query(api.organizations.listForUser, {})).find((firm) => !firm.isPersonal)?._id;
  if (!organizationId) throw new Error("The firm is not there.");
  const clientPartyId = await owner.mutation(api.parties.create, { organizationId, name: "June Calloway" });
  const opened = await owner.mutation(api.projects.create, {
    organizationId,
    clientPartyId,
    name: "Calloway v. Harlow",
  });
  expect(await owner.query(api.projects.list, { organizationId })).toMatchObject([{ clientName: "June Calloway" }]);
  // `create` has more than one form of answer, and only some carry a matter.
  const matterId = "matterId" in opened ? opened.matterId : undefined;
  if (!matterId) throw new Error("The matter was not opened.");
  const file = { matterId, filename: "Lease.pdf", contentType: "application/pdf", sizeBytes: 1 };
  const { uploadUrl } = await owner.action(api.storage.requestUploadUrl, file);
  expect(uploadUrl).toContain(`${env.TOLVO_STORAGE_URL}/org_${organizationId}/matter_${matterId}`);
});
