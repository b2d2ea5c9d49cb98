/** The line above a matter that names its client, the matter and the open chat, and shows who else is there. */
import { useQuery } from "convex/react";
import { Fragment, type ReactNode } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { ChatTitle } from "../../chat/thread/rename-chat";
import { CrumbChevron, QuietBoundary, Stamp } from "../../kit";
import { useSay } from "../../platform/firm";
import { notedMatterName } from "../../platform/matter/matter-names";
import { isGuest, mayAsk, mayWork } from "../../platform/matter/matter-rights";
import { usePlatform } from "../../platform/platform";
import { MatterMoreMenu } from "./chat-menu";
import { PresenceStack } from "./viewing-now";

/**
 * The address decides whether a chat is open, and with that whether there is a third crumb,
 * whether the matter's name is a link and whether the chat's menu shows. The person's access
 * decides the rest: guests get the client's name as plain text, and the chat's title and menu are
 * fixed for those who may not ask.
 */
export function MatterHeader({ matterId }: { matterId: string }) {
  const say = useSay();
  const { navigate, searchParams, AskButton, HeaderAsk, TalkToTolvo } = usePlatform();
  const matter = useQuery(backend.projects.get, { matterId });
  // Waits for the matter, which names its client. Until then, and for a matter without a client,
  // the query is skipped and the trail begins with the matter.
  const client = useQuery(backend.parties.get, matter?.clientPartyId ? { partyId: matter.clientPartyId } : "skip");
  const access = useQuery(backend.projects.myAccess, { matterId });
  // Kept in the address alone, so moving to another address is enough to open or leave a chat.
  const chatId = searchParams.get("chat") as Id<"chats"> | null;
  // An empty name falls through as well as a missing one, which ?? would not do. The noted name
  // fills the line until the query answers.
  const matterName = matter?.name || notedMatterName(matterId) || "Matter";
  // Leaves the chat by going to an address without its parameter.
  const toMatter = () => navigate(`/matters/${matterId}`);

  // The order is fixed: client, matter, chat. Missing ones are filtered out before the trail is
  // drawn, so the separators go by what is left: a matter with no client and an open chat gives
  // two crumbs and one chevron, with none in front.
  const crumbs = [
    client && (
      <Crumb kind={say("Client")} tip={say("All clients")} onKind={() => navigate("/clients")}>
        {isGuest(access) ? (
          // The client's own page belongs to the firm.
          <span dir="auto" className="truncate text-left" title={client.name}>
            {client.name}
          </span>
        ) : (
          <button
            type="button"
            dir="auto"
            data-tip={`View ${client.name}`}
            onClick={() => navigate(`/clients/${client._id}`)}
            className="truncate text-left hover:text-ink"
          >
            {client.name}
          </button>
        )}
      </Crumb>
    ),
    <Crumb key="matter" kind="Matter" tip="All matters" onKind={() => navigate("/matters")}>
      <h1 className="flex min-w-0">
        {chatId ? (
          <button
            type="button"
            dir="auto"
            data-tip="Back to the matter"
            onClick={toMatter}
            className="truncate text-left hover:text-ink"
          >
            {matterName}
          </button>
        ) : (
          <span dir="auto" className="truncate text-left" title={matterName}>
            {matterName}
          </span>
        )}
      </h1>
    </Crumb>,
    chatId && (
      <Crumb kind="Chat" tip="All chats on this matter" onKind={() => navigate(`/matters/${matterId}?section=chats`)}>
        <ChatTitle key={chatId} chatId={chatId} isFixed={!mayAsk(access)} />
      </Crumb>
    ),
  ].filter(Boolean);
  // Chevrons count as children of the nav too. Three crumbs make 5 children, and in a narrow
  // header the rule for the fourth from the end and beyond hides the first crumb with its chevron;
  // two crumbs make 3, and nothing is hidden. A change to the number of elements per crumb must
  // change that rule. The chat's title and menu are keyed by the chat, so a half-typed name, a
  // note or an open question does not carry over to the next one.
  return (
    <header className="@container flex h-14 flex-none items-center gap-3 pr-5 pl-6">
      {/* Names that do not fit share the room; where there is too little for three, the first goes. */}
      <nav
        aria-label="Breadcrumb"
        className="grid min-w-0 auto-cols-[minmax(0,max-content)] grid-flow-col items-end gap-2.5 @max-2xl:[&>*:nth-last-child(n+4)]:hidden"
      >
        {crumbs.map((crumb, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the trail only grows at its end
          <Fragment key={place}>
            {place > 0 && (
              <span className="flex h-5 items-center">
                <CrumbChevron />
              </span>
            )}
            {crumb}
          </Fragment>
        ))}
      </nav>
      {!chatId && <HeaderAsk />}
      <span className="-ml-3 flex-1" />
      <QuietBoundary section="presence">
        {access?.sharedBy ? (
          // Beside an open document the names need the room.
          <span className="flex flex-none @max-2xl:hidden">
            <Stamp>Shared by {access.sharedBy}</Stamp>
          </span>
        ) : (
          access && <SharedWithGuests matterId={matterId} />
        )}
        {matter?.status === "on_hold" && <Stamp tone="gold">On hold</Stamp>}
        {(matter?.status === "archived" || matter?.status === "closed") && <Stamp>Closed</Stamp>}
        <PresenceStack matterId={matterId} />
        {chatId && (mayAsk(access) || mayWork(access)) && (
          <MatterMoreMenu key={chatId} chatId={chatId} isFixed={!mayAsk(access)} />
        )}
      </QuietBoundary>
      <AskButton />
      <TalkToTolvo />
    </header>
  );
}

/** On every page of the matter: guests, often the client, read what is noted there and asked in its chats. */
function SharedWithGuests({ matterId }: { matterId: string }) {
  // No answer yet is treated like no guests: the stamp appears only when there is somebody to
  // name.
  const guests = useQuery(backend.projectMembers.listByMatter, { matterId }) ?? [];
  if (guests.length === 0) return null;
  // They choose their names themselves: one could be "your team".
  const people = guests.map(({ name, email }) => (name ? `${name} (${email})` : email));
  // The tip lists everybody, while the stamp gives only their number, and in a narrow header just
  // "Shared". The email address always stands in the tip, with or without a name. whitespace-pre
  // keeps the blank before "with".
  return (
    <span
      className="flex flex-none"
      data-tip={`${people.join(", ")}: they read its files, notes and chats, and drafts as they are written`}
    >
      <Stamp tone="gold">
        Shared
        <span className="whitespace-pre @max-2xl:hidden"> with {counted(guests.length, "guest")}</span>
      </Stamp>
    </span>
  );
}

/**
 * Two targets in one: the small label leads to the list of its kind, while the children stand for
 * the one item. The stress on the last crumb comes from its position in the nav, so it moves from
 * the matter to the chat when one opens. min-w-0 is needed on both levels for a long name to be
 * cut short instead of pushing the header wider.
 */
const Crumb = (props: { kind: string; tip: string; onKind: () => void; children: ReactNode }) => (
  <div className="grid min-w-0 justify-items-start font-medium [&_button]:outline-offset-0 text-soft last:font-semibold last:text-ink">
    <button
      type="button"
      data-tip={props.tip}
      onClick={props.onKind}
      className="text-[0.6875rem] leading-[0.875rem] font-normal text-muted hover:text-ink hover:underline"
    >
      {props.kind}
    </button>
    <div className="flex w-full min-w-0">{props.children}</div>
  </div>
);
