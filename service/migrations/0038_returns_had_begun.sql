-- Of payments in an app that were given up after three days, some were still on their way back: nothing is delivered for them any more.
update payment set state = 'returning' where state = 'waiting' and refunds > 0;
