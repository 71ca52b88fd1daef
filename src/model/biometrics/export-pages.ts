/** A page of the whole table of packets: the pages, joined by line breaks, are one file. */
export interface CsvExportBatchRecord {
  csv: string;
  /** Of the whole selection. */
  totalPackets: number;
  packetsInBatch: number;
  startPacket: number;
}

type FetchPage = (startPacket: number) => Promise<CsvExportBatchRecord | undefined>;

/** Asks for one page after the other, as no answer holds a whole session. `undefined` where the first one is refused. */
export async function joinPages(
  fetchPage: FetchPage,
  progress: (page: CsvExportBatchRecord) => void = () => {},
): Promise<string | undefined> {
  const pages: string[] = [];
  let next = 0;
  let total = 0;
  do {
    const page = await fetchPage(next);
    if (!page) return undefined;
    progress(page);
    if (page.csv) pages.push(page.csv);
    next += page.packetsInBatch;
    // Packets that go meanwhile must not keep it asking for ever.
    total = page.packetsInBatch > 0 ? page.totalPackets : 0;
  } while (next < total);
  return pages.join('\n');
}
