import type { ReactNode } from 'react';
import { Empty, Failed } from '../../../ui/kit/states';
import { LoadingIndicator } from '../../../ui/loading-indicator';
import type { TableRowRecord } from './table-utils';
import type { TableRows } from './use-table-rows';

/** Why there are none: they are on their way, couldn't be loaded, or don't exist. */
export function WithoutRows({ of, children }: { of: TableRows<TableRowRecord>; children: ReactNode }) {
  if (of.loading) return <LoadingIndicator />;
  if (of.failed) return <Failed retry={of.reload}>The report could not be loaded.</Failed>;
  return <Empty>{children}</Empty>;
}
