import { ATNSimulator, ParserATNSimulator, PredictionMode, type ParserRuleContext, type TokenStream } from 'antlr4ng';

/**
 * Reuses earlier decisions of the parser. The runtime does so too, but first prepares for a new decision, which takes
 * longer than most answers.
 */
export class QuickPrediction extends ParserATNSimulator {
  override adaptivePredict(input: TokenStream, decision: number, context: ParserRuleContext | null): number {
    const learnt = this.decisionToDFA[decision];
    let state = learnt?.isPrecedenceDfa ? learnt.getPrecedenceStartState(this.parser.getPrecedence()) : learnt?.s0;
    for (let ahead = 1; state; ahead += 1) {
      const next = this.getExistingTargetState(state, input.LA(ahead));
      const isOpen = next?.requiresFullContext && this.predictionMode !== PredictionMode.SLL;
      if (!next || next === ATNSimulator.ERROR || next.predicates || isOpen) break;
      if (next.isAcceptState) return next.prediction;
      state = next;
    }
    return super.adaptivePredict(input, decision, context);
  }
}
