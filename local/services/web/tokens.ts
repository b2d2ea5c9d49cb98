/** Issues and checks the access tokens with which people reach the backend, and decides how soon one runs out. */
import { join } from "node:path";
import { exportJWK, generateKeyPair, importJWK, type JWK, errors as joseErrors, jwtVerify, SignJWT } from "jose";
import type { Clock } from "../clock";
import { readJsonFile, writeJsonFile } from "../files";
import type { Person } from "./sign-ins";

/** What a valid token says about its holder, named as the backend's functions read it. */
export type Identity = {
  subject: string;
  issuer: string;
  tokenIdentifier: string;
  email?: string;
  emailVerified?: boolean;
  name?: string;
  givenName?: string;
  familyName?: string;
};

export type VerifyToken = (token: string) => Promise<Identity | "expired" | "invalid">;

const ALGORITHM = "ES256";
const ISSUER = "tolvo-local";
const LIFETIME_S = 5 * 60;

export async function openTokens(folder: string, clock: Clock) {
  const { privateKey, publicKey } = await openKeys(join(folder, "token-keys.json"));

  const issue = (person: Person): Promise<string> => {
    const now = Math.floor(clock.now() / 1000);
    return new SignJWT({
      email: person.email,
      // Nobody proves anything to this site: whoever sits at the machine may be anyone.
      email_verified: true,
      name: `${person.firstName} ${person.lastName}`.trim(),
      given_name: person.firstName,
      family_name: person.lastName,
      // Two tokens of the same second must differ: callers tell a refresh by a new token.
      jti: crypto.randomUUID(),
    })
      .setProtectedHeader({ alg: ALGORITHM, typ: "JWT" })
      .setSubject(person.id)
      .setIssuer(ISSUER)
      .setIssuedAt(now)
      .setExpirationTime(now + LIFETIME_S)
      .sign(privateKey);
  };

  const verify: VerifyToken = async (token) => {
    try {
      const { payload } = await jwtVerify(token, publicKey, {
        issuer: ISSUER,
        algorithms: [ALGORITHM],
        currentDate: new Date(clock.now()),
      });
      const subject = payload.sub ?? "";
      return {
        subject,
        issuer: ISSUER,
        tokenIdentifier: `${ISSUER}|${subject}`,
        email: text(payload.email),
        emailVerified: payload.email_verified === true,
        name: text(payload.name),
        givenName: text(payload.given_name),
        familyName: text(payload.family_name),
      };
    } catch (error) {
      if (error instanceof joseErrors.JWTExpired) return "expired";
      if (error instanceof joseErrors.JOSEError || error instanceof TypeError) return "invalid";
      throw error;
    }
  };

  return { issue, verify };
}

async function openKeys(file: string) {
  let stored = readJsonFile<{ private: JWK; public: JWK }>(file);
  if (!stored) {
    const pair = await generateKeyPair(ALGORITHM, { extractable: true });
    stored = { private: await exportJWK(pair.privateKey), public: await exportJWK(pair.publicKey) };
    writeJsonFile(file, stored);
  }
  return {
    privateKey: await importJWK(stored.private, ALGORITHM),
    publicKey: await importJWK(stored.public, ALGORITHM),
  };
}

function text(value: unknown): string | undefined {
  return typeof value === "string" ? value : undefined;
}
