import './forms.css';
import { Activity, useState } from 'react';
import { IPC } from '#shared/ipc/channels';
import { useAppContext } from '../common/app-context';
import { NoClassNotice, type SchoolClass, ScreenWithoutYear, useYearAndClass } from '../common/classes';
import { KeepUnsaved } from '../common/keep-unsaved';
import { useLastGoodData, useLoad } from '../common/load';
import { useMinute } from '../common/minute';
import { Notice, StatusLine } from '../common/notice';
import { useStatusMessage } from '../common/status-message';
import { FormList } from './form-list';
import { OpenForm } from './open-form';

/** Lists the forms that went home to be signed, paid or read, and shows who still owes them. */
export function Forms() {
  const where = useYearAndClass();
  if (!where.year) return <ScreenWithoutYear name="Forms" from={where} />;
  return <FormsOfYear yearId={where.year.id} classes={where.classes} />;
}

function FormsOfYear({ yearId, classes }: { yearId: string; classes: SchoolClass[] }) {
  const { today } = useMinute();
  const { countAgain } = useAppContext();
  const [openId, setOpenId] = useState<string | null>(null);
  const { told, tell, sayDone } = useStatusMessage();
  const list = useLoad(IPC.formsList, { yearId, asOf: today });
  const forms = useLastGoodData(list)?.forms;
  const opened = forms?.find(({ id }) => id === openId);

  const go = (formId: string | null) => {
    tell(null);
    setOpenId(formId);
  };
  const onChanged = () => {
    countAgain('forms');
    return list.reload();
  };
  const said = (
    <>
      {list.error && <Notice kind="error">{list.error}</Notice>}
      <StatusLine sentence={told} />
    </>
  );

  return (
    <>
      {/* Only hides the list. So the focus can return to its “Open” button, and a half-typed new form is still there. */}
      <Activity mode={opened ? 'hidden' : 'visible'}>
        <header className="screen-head">
          <h1>Forms</h1>
        </header>
        <div className="stack">
          {said}
          {classes.length === 0 && <NoClassNotice />}
          {forms && (
            <FormList {...{ yearId, classes, forms, today, onChanged }} onDone={sayDone} onOpen={go} />
          )}
        </div>
      </Activity>
      <KeepUnsaved at={opened?.id ?? ''}>
        {opened && (
          <OpenForm
            form={opened}
            onChanged={onChanged}
            onDone={sayDone}
            onDelivered={tell}
            onBack={() => go(null)}
          >
            {said}
          </OpenForm>
        )}
      </KeepUnsaved>
    </>
  );
}
