import { publications } from '../../platform/ddp/contract.server';
import { transaction } from '../../platform/store/database.server';
import { anyone } from '../people/access.server';
import { scales } from './question';
import { questionTypes } from './records.server';

export const QuestionTypes = {
  getQuestionTypes: () => questionTypes.find(),

  /** Stores the scales, unless there are some. No survey can be shown without them. */
  async loadFixture(): Promise<void> {
    await transaction(async () => {
      if ((await questionTypes.count()) === 0) await questionTypes.insertMany(scales);
    });
  },
};

export const questionTypePublications = publications({
  getAllQuestionTypes: { args: [], may: anyone, run: () => questionTypes.live() },
});
