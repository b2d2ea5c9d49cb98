import type { Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { currentUser, findOrg, matterScope, readableMatters } from "../../access";
import { FEW } from "../fewRows";
import { mattersAsGuest } from "../guests/mattersAsGuest";
import { OPEN, openAmong, openMatters } from "./matters";

type OfMatter = { matterId?: Id<"projects"> };
export type Scope = Awaited<ReturnType<typeof openScope>>;

/** What the caller works on in the organisation; all of it empty for strangers. */
export async function openScope(ctx: QueryCtx, id: string) {
  const found = await findOrg(ctx, "visitor", id);
  const user = found && (await currentUser(ctx));
  /** The thousands that somebody sees as the firm's owner are not read, but looked up where a row names one. */
  const wholeFirmId = found && (await matterScope(ctx, found._id)) === "all" ? found._id : undefined;
  const own = found && !wholeFirmId ? await readableMatters(ctx, found._id, [...OPEN]) : [];
  const asGuest = user ? await mattersAsGuest(ctx, user, found._id, own) : [];
  /** What a look through the organisation's own rows misses. */
  const shared = asGuest.filter((matter) => matter.organizationId !== found?._id);
  const matters = wholeFirmId ? shared : [...own, ...asGuest];
  const names = new Map<string, string | undefined>(matters.map((matter) => [matter._id, matter.name]));
  // The other side may share the same case, under the same name and with dates of its own.
  for (const { _id, name, organizationId } of found?.isPersonal ? [] : shared) {
    names.set(_id, `${name} (shared by ${(await ctx.db.get(organizationId))?.name})`);
  }
  const nameOf = (matterId: string | undefined) => (matterId ? names.get(matterId) : undefined);

  let ofFirm: Promise<Map<Id<"projects">, string>> | undefined;
  /** The firm's open matters with their names, for somebody who sees all of them. */
  const readOpen = () => {
    ofFirm ??= wholeFirmId
      ? openMatters(ctx, wholeFirmId).then((open) => new Map(open.map(({ _id, name }) => [_id, name])))
      : Promise.resolve(new Map());
    return ofFirm;
  };

  /** Those of the rows whose matters are open, and open to the caller. */
  async function onOpenMatters<Row extends OfMatter>(rows: Row[]): Promise<Row[]> {
    const unknown = new Set(rows.flatMap(({ matterId }) => (matterId && !names.has(matterId) ? matterId : [])));
    if (wholeFirmId && unknown.size > 0) {
      const open = ofFirm || unknown.size > FEW ? await readOpen() : await openAmong(ctx, wholeFirmId, unknown);
      for (const matterId of unknown) names.set(matterId, open.get(matterId));
    }
    return rows.filter(({ matterId }) => nameOf(matterId) !== undefined);
  }

  return { organization: found, user, wholeFirmId, own, asGuest, shared, matters, nameOf, onOpenMatters, readOpen };
}

/** The rows, each with the name of its matter. */
export const withNames = <Row extends OfMatter>(rows: Row[], { nameOf }: Scope) =>
  rows.flatMap(({ matterId, ...row }) => {
    const matterName = nameOf(matterId);
    return matterId && matterName !== undefined ? [{ ...row, matterId, matterName }] : [];
  });
