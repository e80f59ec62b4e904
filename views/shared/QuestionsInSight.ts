import { useEffect, useState } from 'react';
import { usePageHold } from 'views/hooks/use-page-hold';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { findModals } from './use-covers';

const lookMilliseconds = 50;

/** In the main window: an open dialog steps aside for every modal that is shown below it. */
export function QuestionsInSight() {
  const { WindowsService } = Services;
  const isCovered = useStoreState(() => WindowsService.state.child.isShown);
  const [isAsking, setAsking] = useState(false);
  const [questions, setQuestions] = useState(0);
  usePageHold(holdId => WindowsService.actions.holdMainQuestion(holdId), isAsking);
  useEffect(() => {
    if (questions > 0) WindowsService.actions.layDialogAside();
  }, [questions]);

  useEffect(() => {
    if (!isCovered) return;
    // From one of these the dialog may have been opened.
    let known = findModals();
    setAsking(known.length > 0);
    const timer = setInterval(() => {
      const shown = findModals();
      setAsking(shown.length > 0);
      if (shown.some(modal => !known.includes(modal))) setQuestions(count => count + 1);
      known = shown;
    }, lookMilliseconds);
    return () => {
      clearInterval(timer);
      setAsking(false);
    };
  }, [isCovered]);
  return null;
}
