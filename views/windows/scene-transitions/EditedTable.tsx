import { Button, Flex, Table, type TableColumnType } from 'antd';
import { type ReactNode, useState } from 'react';
import { $t } from 'services/i18n';
import { IconButton } from 'views/shared/IconButton';
import { OpenModal } from 'views/shared/modals/OpenModal';
import { Scrollable } from 'views/shared/Scrollable';

interface EditedTableProps<Row> {
  rows: Row[];
  columns: TableColumnType<Row>[];
  texts: { add: string; settings: string; empty?: string };
  /** Answers the new row, whose settings open. */
  onAdd: () => Row;
  onRemove: (row: Row) => void;
  renderSettings: (row: Row) => ReactNode;
  /** Stands before a row's buttons. */
  renderMark?: (row: Row) => ReactNode;
  /** Why a row can't be edited. */
  findLock?: (row: Row) => string | undefined;
}

/** A table whose rows are added, removed, and edited in a dialog over it. */
export function EditedTable<Row extends { id: string }>(props: EditedTableProps<Row>) {
  const { rows, texts } = props;
  const [inspectedId, inspect] = useState<string>();
  const inspected = rows.find(({ id }) => id === inspectedId);
  const close = () => inspect(undefined);

  function renderControls(row: Row) {
    const lock = props.findLock?.(row);
    return (
      <Flex gap={8} justify="end" align="center">
        {props.renderMark?.(row)}
        {lock ? (
          <IconButton icon="icon-lock" title={lock} aria-disabled style={{ cursor: 'default' }} />
        ) : (
          <IconButton icon="icon-edit" title={$t('Edit')} onClick={() => inspect(row.id)} />
        )}
        <IconButton icon="icon-trash" title={$t('Remove')} onClick={() => props.onRemove(row)} />
      </Flex>
    );
  }

  return (
    <Flex vertical gap={16} style={{ height: '100%' }}>
      <Button type="primary" style={{ alignSelf: 'end' }} onClick={() => inspect(props.onAdd().id)}>
        {texts.add}
      </Button>
      <Scrollable style={{ flex: 1 }}>
        <Table<Row>
          rowKey="id"
          size="small"
          tableLayout="fixed"
          pagination={false}
          locale={{ emptyText: texts.empty }}
          dataSource={rows}
          columns={[...props.columns, { key: 'controls', width: 120, render: renderControls }]}
        />
      </Scrollable>
      {inspected && (
        <OpenModal
          centered
          width={600}
          title={texts.settings}
          styles={{ body: { maxHeight: '65vh', paddingTop: 16, overflow: 'hidden auto' } }}
          footer={
            <Button type="primary" onClick={close}>
              {$t('Done')}
            </Button>
          }
          onCancel={close}
        >
          {props.renderSettings(inspected)}
        </OpenModal>
      )}
    </Flex>
  );
}
