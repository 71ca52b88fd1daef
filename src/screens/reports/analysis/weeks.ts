export interface GroupLoads {
  _id: string;
  groupName: string;
  /** A row a day; its date is one such as "3/5/2026". */
  groupTotalLoad: readonly { date: string; groupTotalLoad: number | null }[];
}

const daysInWeek = 7;

/** Runs of seven days, of which the last may be shorter, with the loads of both groups. */
export function weeksOf(one: GroupLoads, another: GroupLoads) {
  const days = another.groupTotalLoad;
  return Array.from({ length: Math.ceil(days.length / daysInWeek) }, (_, week) => {
    const part = <T>(rows: readonly T[]) => rows.slice(week * daysInWeek, (week + 1) * daysInWeek);
    const points = ({ groupTotalLoad }: GroupLoads) =>
      part(groupTotalLoad).map((day, x) => ({ x, y: day.groupTotalLoad ?? 0 }));
    return {
      labels: part(days).map(({ date }) => date.replace(/\/\d{4}$/, '')),
      one: points(one),
      another: points(another),
    };
  });
}
