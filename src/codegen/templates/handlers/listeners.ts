/** Each listener by itself: scripts that fail on one row, or before there are rows, must not take the others away. */
export const TELL_LISTENERS = `
        private void Tell(Action? handlers)
        {
            if (handlers == null) return;
            foreach (Action handler in handlers.GetInvocationList())
            {
                try { handler(); }
                catch (Exception exception) { Debug.LogException(exception, this); }
            }
        }

        private void Tell<TValue>(Action<TValue>? handlers, TValue value)
        {
            if (handlers == null) return;
            foreach (Action<TValue> handler in handlers.GetInvocationList())
            {
                try { handler(value); }
                catch (Exception exception) { Debug.LogException(exception, this); }
            }
        }
`
