/** A table of matters, as a client's page and the links of a matter show them. */
import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { matterTypeLabel } from "../../../shared/editions";
import { CAPS, ListHead, ListRow, LongList, Paper, RowName, relativeTime, Stamp, type StampTone } from "../../kit";
import { useOwnEdition, useSay } from "../firm";
import { type MatterRecord, statusWord } from "./matter-record";

export type MatterStatus = MatterRecord["status"];

export type LedgerMatterRow = {
  key: string;
  /** Nothing for a matter that is closed to the user. */
  matterId?: string;
  matterName: string;
  /** Under the name. */
  subline?: ReactNode;
  /** How it belongs to what the page is about. */
  connection?: ReactNode;
  matterType?: string;
  matterStatus?: MatterStatus;
  /** In place of the status. */
  statusLabel?: string;
  observed: boolean;
  updatedAt?: number;
  /** What can be done with it here. */
  trailing?: ReactNode;
};

/** The firm looks on in such a matter. */
export const ObservedStamp = () => {
  const say = useSay();
  return (
    <span
      data-tip={say("The firm monitors this case — neither counsel nor party")}
      className="relative z-1 inline-flex"
    >
      <Stamp>Observed</Stamp>
    </span>
  );
};

export const MATTER_STATUS_TONE: Partial<Record<MatterStatus, StampTone>> = {
  active: "green",
  on_hold: "gold",
  deleted: "plain",
};

/**
 * The columns in their order. "connected" is for the matters around one matter and stands inside its paper; "managed" has
 * room for what can be done with each. Where it is narrow the name, the status and the actions stay.
 */
const LOOKS = {
  plain: {
    columns: "grid grid-cols-[minmax(0,1fr)_90px_28px] @2xl:grid-cols-[minmax(0,1fr)_170px_90px_100px_28px]",
    practice: "@2xl:block",
    activity: "@2xl:block",
  },
  connected: {
    columns:
      "grid pl-10.5! grid-cols-[minmax(0,1fr)_90px] @4xl:grid-cols-[minmax(0,1fr)_200px_90px_72px] @min-[68rem]:grid-cols-[minmax(0,1fr)_200px_150px_90px_72px]",
    practice: "@min-[68rem]:block",
    activity: "@4xl:block",
  },
  managed: {
    columns:
      "grid pl-10.5! grid-cols-[minmax(0,1fr)_90px_148px] @4xl:grid-cols-[minmax(0,1fr)_200px_90px_72px_148px] @min-[68rem]:grid-cols-[minmax(0,1fr)_200px_150px_90px_72px_148px]",
    practice: "@min-[68rem]:block",
    activity: "@4xl:block",
  },
} as const;
const AT_TIMES = "hidden min-w-0";
const CONNECTION = `${AT_TIMES} @4xl:block`;

export function MattersLedger(props: {
  rows: readonly LedgerMatterRow[];
  navigate: (to: string) => void;
  look?: keyof typeof LOOKS;
}) {
  const { rows, navigate, look = "plain" } = props;
  const { edition, say } = useOwnEdition();
  const { columns, ...shown } = LOOKS[look];
  const isPlain = look === "plain";
  const practice = `${AT_TIMES} ${shown.practice}`;
  const activity = `${AT_TIMES} text-right ${shown.activity}`;
  const list = (
    <LongList count={rows.length} rowHeight={60} keyOf={(index) => rows[index]?.key ?? ""}>
      {(index) => {
        const row = rows[index];
        if (!row) return null;
        const { matterId, matterType, matterStatus, updatedAt, connection } = row;
        const facts = connection ? (
          <>
            <span className="mr-1.5 @4xl:hidden">{connection}</span>
            {row.subline}
          </>
        ) : (
          row.subline
        );
        return (
          <ListRow lines={2} className={columns}>
            <RowName
              name={row.matterName}
              onOpen={matterId ? () => navigate(`/matters/${matterId}`) : undefined}
              facts={facts}
            />
            {!isPlain && <span className={CONNECTION}>{connection}</span>}
            <span className={`${practice} truncate text-ui text-soft`}>
              {matterType ? matterTypeLabel(edition, matterType) : "—"}
            </span>
            <span className="grid justify-items-start gap-1">
              {matterStatus && (
                <Stamp tone={MATTER_STATUS_TONE[matterStatus]}>{row.statusLabel ?? statusWord(matterStatus)}</Stamp>
              )}
              {row.observed && <ObservedStamp />}
            </span>
            <span className={`${activity} text-small text-muted`}>
              {updatedAt === undefined ? "—" : relativeTime(updatedAt)}
            </span>
            {look === "managed" && <span className="relative z-1 flex min-w-0 justify-end gap-1">{row.trailing}</span>}
            {isPlain && matterId && (
              <ChevronRight
                aria-hidden="true"
                className="icon icon-sm justify-self-end text-muted opacity-0 transition-opacity duration-(--fast) group-hover/row:opacity-100"
              />
            )}
          </ListRow>
        );
      }}
    </LongList>
  );
  const head = (
    <ListHead className={columns}>
      <span className={CAPS}>Matter</span>
      {!isPlain && <span className={`${CONNECTION} ${CAPS}`}>Connection</span>}
      <span className={`${practice} ${CAPS}`}>{say("Practice")}</span>
      <span className={CAPS}>Status</span>
      <span className={`${activity} ${CAPS}`}>Activity</span>
    </ListHead>
  );
  if (isPlain) {
    return (
      <Paper>
        {head}
        {list}
      </Paper>
    );
  }
  return (
    <>
      {head}
      <div className="max-h-105 overflow-y-auto border-t border-line">{list}</div>
    </>
  );
}
